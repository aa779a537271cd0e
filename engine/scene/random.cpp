#include "engine/scene/random.h"

#include <cmath>
#include <numbers>
#include <random>

namespace engine::Random {

static std::mt19937& Generator() {
    static std::mt19937 generator{std::random_device{}()};
    return generator;
}

void SetSeed(uint32_t seed) { Generator().seed(seed); }

float Value() { return float(Generator()() >> 8) / float((1 << 24) - 1); }
float Range(float low, float high) { return low + (high - low) * Value(); }
int Range(int low, int high) {
    return high <= low ? low : std::uniform_int_distribution<int>(low, high - 1)(Generator());
}

glm::vec2 InCircle() {
    float angle = Range(0.f, 2 * std::numbers::pi_v<float>), radius = std::sqrt(Value());
    return {std::cos(angle) * radius, std::sin(angle) * radius};
}

glm::vec3 OnSphere() {
    float angle = Range(0.f, 2 * std::numbers::pi_v<float>), height = Range(-1.f, 1.f);
    float radius = std::sqrt(1 - height * height);
    return {std::cos(angle) * radius, height, std::sin(angle) * radius};
}

// Gradient noise: a pseudo-random slope at each integer, interpolated smoothly between them.
static float SlopeAt(int32_t x) {
    uint32_t bits = uint32_t(x) * 2654435761u;
    bits = (bits ^ (bits >> 15)) * 2246822519u;
    return float((bits ^ (bits >> 13)) & 0xffff) / 32767.5f - 1;
}
float Noise(float x) {
    float whole = std::floor(x), share = x - whole;
    int32_t at = int32_t(std::fmod(whole, 65536.f));
    float left = SlopeAt(at) * share, right = SlopeAt(at + 1) * (share - 1);
    float ease = share * share * share * (share * (share * 6 - 15) + 10);
    return 0.5f + left + (right - left) * ease;
}

} // namespace engine::Random
