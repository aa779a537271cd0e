#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

// A cache file with the samples of all sounds, so that they are rendered only once. A file made from other recipes, or
// by another version of the code, is invalid.
namespace engine {

constexpr const char* MadeSoundsFile = "Sounds/Made.bin"; // in the content of an installed game

struct MadeSound { // samples of a clip, or of a tune's notes with its gain
    std::vector<std::vector<int16_t>> Samples;
    float Gain = 1;
};
using MadeSounds = std::map<std::string, MadeSound, std::less<>>; // by clip name

// recipes: the text of the recipe file.
std::string WriteMadeSounds(const MadeSounds& sounds, std::string_view recipes);
// Empty if the file is missing, invalid or damaged.
MadeSounds ReadMadeSounds(std::string_view file, std::string_view recipes);

} // namespace engine
