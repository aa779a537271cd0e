#pragma once
#include <cstdint>
#include <string_view>

// Each object is on one of 32 layers; cameras and queries select layers by a bit mask. Their names are in
// content/Layers.json.
namespace engine::Layers {

int Number(std::string_view name); // -1: no layer of that name
inline uint32_t Mask(int number) { return 1u << (number & 31); }

} // namespace engine::Layers
