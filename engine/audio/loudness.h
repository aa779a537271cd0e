#pragma once
#include <cstdint>
#include <vector>

namespace engine {

// Loudness of the loudest 400 ms according to ITU-R BS.1770, in LUFS.
float LoudnessOf(const std::vector<float>& samples, int channels = 1);

// Normalizes samples to a loudness, softly limits their peaks, and trims silence at the end (except of a loop). So
// recipes only set volumes relative to their group.
std::vector<int16_t> Level(std::vector<float> samples, float loudness, bool isLoop);

} // namespace engine
