#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace engine {

struct Picture {
    int Width = 0, Height = 0;
    std::vector<uint8_t> Pixels; // 4 bytes each, the top row first
};

// As PNG, with 256 colours chosen for it: a battle of 1280 x 720 takes less than 300 KB. Throws when it can't be
// written.
void SavePicture(const std::string& file, const Picture& picture);

} // namespace engine
