#pragma once
#include <cstdint>
#include <vector>

namespace engine {

// The loudest 400 ms as ears weigh it (ITU-R BS.1770), in LUFS.
float LoudnessOf(const std::vector<float>& samples, int channels = 1);

// Brings samples to a loudness, softly limits their peaks and cuts the silent end (not of a loop). So recipes need no
// volumes, and a new sound fits at once.
std::vector<int16_t> Level(std::vector<float> samples, float loudness, bool isLoop);

} // namespace engine
