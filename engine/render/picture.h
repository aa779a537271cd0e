#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace engine {

struct Picture {
    int Width = 0, Height = 0;
    std::vector<uint8_t> Pixels; // RGBA, top row first
};

// Saves a PNG with an optimized palette of 256 colours: less than 300 KB for a battle at 1280 x 720. Throws if the file
// can't be written.
void SavePicture(const std::string& file, const Picture& picture);

} // namespace engine
