#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

// The samples of all sounds in one file, so that a game makes them once and not at every start. A file made from other
// recipes, or by another version of what makes them, is none.
namespace engine {

constexpr const char* MadeSoundsFile = "Sounds/Made.bin"; // in the content of an installed game

struct MadeSound { // a clip's samples, or those of a tune's notes and its gain
    std::vector<std::vector<int16_t>> Samples;
    float Gain = 1;
};
using MadeSounds = std::map<std::string, MadeSound, std::less<>>; // by the clips' names

// Recipes: the text that they were made from.
std::string WriteMadeSounds(const MadeSounds& sounds, std::string_view recipes);
MadeSounds ReadMadeSounds(std::string_view file, std::string_view recipes); // none, or damaged: empty

} // namespace engine
