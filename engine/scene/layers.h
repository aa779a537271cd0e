#pragma once
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

// Objects lie on one of 32 layers; cameras and queries pick some of them by a mask. Their names stand in
// content/Layers.json.
namespace engine::Layers {

int Number(std::string_view name); // -1: no layer of that name
const std::string& Name(int number);
inline uint32_t Mask(int number) { return 1u << (number & 31); }
uint32_t Mask(std::initializer_list<std::string_view> names);

} // namespace engine::Layers
