#pragma once
#include <cstdint>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

// Chance for what only shows; it differs from run to run. Main thread only.
namespace engine::Random {

float Value(); // 0 to 1
float Range(float low, float high);
int Range(int low, int high); // the high one is never drawn
glm::vec2 InCircle();         // of radius 1
glm::vec3 OnSphere();
float Noise(float x);        // a smooth line between 0 and 1, the same in every run
void SetSeed(uint32_t seed); // for tests

} // namespace engine::Random
