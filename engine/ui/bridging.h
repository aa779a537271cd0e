#pragma once
// Stands in for neighbours that are on their way.
#include <cmath>
#include <cstdint>
#include <memory>

#if __has_include("engine/render/texture.h")
#include "engine/render/texture.h"
#else
namespace engine {
struct Texture {
    uint32_t Id;
};
using TexturePtr = std::shared_ptr<Texture>;
} // namespace engine
#endif

#if __has_include("engine/scene/maths.h")
#include "engine/scene/maths.h"
#else
namespace engine {
inline float SmoothDamp(float value, float target, float& speed, float time, float seconds) {
    float rate = 2 / std::max(time, 1e-4f), x = rate * seconds;
    float rest = 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x), away = value - target;
    float push = (speed + rate * away) * seconds;
    speed = (speed - rate * push) * rest;
    return target + (away + push) * rest;
}
} // namespace engine
#endif
