#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>

#include "engine/animation/curve.h"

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
    // Between each pair its material moves as the circle shrinks; tilings are scale x, y and offset z, w.
    glm::vec4 BaseOptionMin{-0.01f, -0.05f, 6, 1.25f}, BaseOptionMax = BaseOptionMin;
    glm::vec4 OtherOptionMin{0, -0.15f, 0.05f, -0.05f}, OtherOptionMax = OtherOptionMin;
    float DistortionIntensity = 0.1f;
    glm::vec4 LineOptionMin{0, 0, 10, 2}, LineOptionMax = LineOptionMin;
    glm::vec4 LineOtherOptionMin{0.01f, -0.05f, 0, -0.01f}, LineOtherOptionMax = LineOtherOptionMin;
    float LineDistortionIntensity = 0.3f;
    int LightingCount = 10;
    float LightingLiveTime = 2;
    glm::vec3 LightingSize{1};
    glm::vec2 ScaleRange{1, 4};
    engine::Curve Interpolation = engine::Curve::Linear(0, 0, 1, 1);
    struct Tiling {
        glm::vec4 Min{1, 1, 0, 0}, Max{1, 1, 0, 0};
    } BaseTiling, DistortionTiling, AlphaTiling, MaskTiling, LineTiling, LineDistortionTiling, LineAlphaTiling,
        LineMaskTiling;
    // What content sets; the rest belongs to the circle's own material.
    RECORD(DamageCircleSetting, 0, Enable, DamageColor, EdgeColor, GlowColor, EdgeWidth, GlowWidth, GlowPower,
           LightingCount, LightingLiveTime, LightingSize, ScaleRange)
};

namespace ToonConstant {
enum Stencil : int { StencilOutline, StencilSketch, StencilEffect, StencilMask };
}

} // namespace client
