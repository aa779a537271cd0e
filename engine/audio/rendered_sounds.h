#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

// A cache file with the samples of all sounds, so that they are rendered only once. A file made from other recipes, or
// by another version of the code, is invalid.
namespace engine {

constexpr const char* RenderedSoundsFile = "Sounds/Made.bin"; // in the content of an installed game

struct RenderedSound { // samples of a clip, or of a tune's notes with its gain
    std::vector<std::vector<int16_t>> Samples;
    float Gain = 1;
};
using RenderedSounds = std::map<std::string, RenderedSound, std::less<>>; // by clip name

// recipes: the text of the recipe file.
std::string WriteRenderedSounds(const RenderedSounds& sounds, std::string_view recipes);
// Empty if the file is missing, invalid or damaged.
RenderedSounds ReadRenderedSounds(std::string_view file, std::string_view recipes);

} // namespace engine
