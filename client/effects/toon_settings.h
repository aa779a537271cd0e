#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>

#include "common/record.h"

// How the battle is painted: fog, the ring of the poison circle, and the darkness where the followed player can't see.
namespace client {

struct FogSetting {
    bool Enable = false;
    float Range = 1;
    glm::vec4 Color{0.5f, 0.5f, 0.5f, 1};
    float Density = 1, FallOff = 0.01f, Height = 0;
    RECORD(FogSetting, 0, Enable, Range, Color, Density, FallOff, Height)
};
struct FovSetting {
    bool Enable = false;
    glm::vec4 BlindColor{1, 0, 0, 1};
    RECORD(FovSetting, 0, Enable, BlindColor)
};
struct DamageCircleSetting {
    bool Enable = true;
    glm::vec4 DamageColor{1, 0, 0, 1};
    glm::vec4 EdgeColor{1, 235 / 255.f, 4 / 255.f, 1};
    glm::vec4 GlowColor{1};
    float EdgeWidth = 0.1f, GlowWidth = 0.5f, GlowPower = 1;
    int LightingCount = 10;
    float LightingLiveTime = 2;
    glm::vec3 LightingSize{1};
    glm::vec2 ScaleRange{1, 4};
    RECORD(DamageCircleSetting, 0, Enable, DamageColor, EdgeColor, GlowColor, EdgeWidth, GlowWidth, GlowPower,
           LightingCount, LightingLiveTime, LightingSize, ScaleRange)
};

} // namespace client
