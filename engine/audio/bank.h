#pragma once
#include <memory>

#include "engine/audio/tune.h"

namespace engine::sound {

// Everything that a recipe file says, ready to play.
struct Bank {
    std::map<std::string, float, std::less<>> Groups; // loudness, LUFS
    Instruments Plays;
    std::vector<Clip> Clips;
    std::vector<std::unique_ptr<Tune>> Tunes; // music
    std::vector<std::pair<std::string, double>> Took; // ms
    static Bank Load(const std::string& file);
};

std::vector<float> Bounce(const Tune& tune, bool loop); // stereo; a loop starts in its second round

} // namespace engine::sound
