#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>

#include "common/record.h"
#include "engine/animation/curve.h"

// How the battle is rendered: fog, the ring of the poison circle, and the fog of war.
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
// Colours, widths and power are those of the ring on the ground. The other values are for what stands on it: lightning,
// and a curtain whose material changes from Min to Max of each pair while the circle shrinks. Tilings: x and y, then
// the offset.
struct DamageCircleSetting {
    bool Enable = true;
    glm::vec4 DamageColor{1, 0, 0, 1};
    glm::vec4 EdgeColor{1, 235 / 255.f, 4 / 255.f, 1};
    glm::vec4 GlowColor{1};
    float EdgeWidth = 0.1f, GlowWidth = 0.5f, GlowPower = 1;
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
    static constexpr glm::vec4 Whole{1, 1, 0, 0};
    glm::vec4 BaseTilingMin = Whole, BaseTilingMax = Whole;
    glm::vec4 DistortionTilingMin = Whole, DistortionTilingMax = Whole;
    glm::vec4 AlphaTilingMin = Whole, AlphaTilingMax = Whole;
    glm::vec4 MaskTilingMin = Whole, MaskTilingMax = Whole;
    glm::vec4 LineTilingMin = Whole, LineTilingMax = Whole;
    glm::vec4 LineDistortionTilingMin = Whole, LineDistortionTilingMax = Whole;
    glm::vec4 LineAlphaTilingMin = Whole, LineAlphaTilingMax = Whole;
    glm::vec4 LineMaskTilingMin = Whole, LineMaskTilingMax = Whole;
    RECORD(DamageCircleSetting, 0, Enable, DamageColor, EdgeColor, GlowColor, EdgeWidth, GlowWidth, GlowPower,
           BaseOptionMin, BaseOptionMax, OtherOptionMin, OtherOptionMax, DistortionIntensity, LineOptionMin,
           LineOptionMax, LineOtherOptionMin, LineOtherOptionMax, LineDistortionIntensity, LightingCount,
           LightingLiveTime, LightingSize, ScaleRange, Interpolation, BaseTilingMin, BaseTilingMax, DistortionTilingMin,
           DistortionTilingMax, AlphaTilingMin, AlphaTilingMax, MaskTilingMin, MaskTilingMax, LineTilingMin,
           LineTilingMax, LineDistortionTilingMin, LineDistortionTilingMax, LineAlphaTilingMin, LineAlphaTilingMax,
           LineMaskTilingMin, LineMaskTilingMax)
};

} // namespace client
