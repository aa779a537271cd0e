#pragma once
#include <cstdint>
#include <glm/mat4x4.hpp>
#include <glm/vec3.hpp>
#include <vector>

namespace engine {

glm::mat4 MakeTransform(glm::vec3 at, float yaw, float scale = 1); // yaw: in radians
float Noise(int x, int y, int seed);                               // deterministic, 0 to 1
// A texture that tiles every 8 units; channels: r grass blades, g cobbles, b planks, a smooth noise.
std::vector<uint8_t> DetailTexture(int side);

} // namespace engine
