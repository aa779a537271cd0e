#pragma once
#include <cstdint>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

// Random numbers for visuals only, never for the simulation: they differ from run to run. Main thread only.
namespace engine::Random {

float Value(); // 0 to 1
float Range(float low, float high);
int Range(int low, int high); // high is exclusive
glm::vec2 InCircle();         // of radius 1
glm::vec3 OnSphere();
float Noise(float x);        // smooth noise between 0 and 1, the same in every run
void SetSeed(uint32_t seed); // for tests

} // namespace engine::Random
