#pragma once
#include <cstdint>
#include <glm/mat4x4.hpp>
#include <glm/vec3.hpp>
#include <vector>

namespace engine {

glm::mat4 Place(glm::vec3 at, float yaw, float scale = 1);
float Noise(int x, int y, int seed); // 0 to 1, the same for the same numbers
// Patterns that repeat every 8 units: r blades of grass, g cobbles, b planks, a soft noise.
std::vector<uint8_t> DetailTexture(int side);

} // namespace engine
