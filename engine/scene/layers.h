#pragma once
#include <cstdint>
#include <string_view>

// Objects lie on one of 32 layers; cameras and queries pick some of them by a mask. Their names stand in
// content/Layers.json.
namespace engine::Layers {

int Number(std::string_view name); // -1: no layer of that name
inline uint32_t Mask(int number) { return 1u << (number & 31); }

} // namespace engine::Layers
