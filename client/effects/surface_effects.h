#pragma once
#include <glm/vec2.hpp>

#include "client/effects/effect_ctrl.h"
#include "engine/animation/gradient.h"

// Effects on the surface of a whole model, active with their object. They run once or in a loop.
namespace client {

struct BlinkController : EffectCtrl { // blinks, and suppresses the blinking of hits
    engine::Color BlinkColor{255, 255, 255};
    float BlinkIntensity = 0;
    void UpdateAnim() override;
    void SetEffectCtrlEnable(bool enable) override;
    void UpdateProperties() override;
};

struct GlowController : EffectCtrl { // bright edges
    engine::Color GlowColor{255, 255, 255};
    float GlowIntensity = 0;
    void UpdateAnim() override;
    void SetEffectCtrlEnable(bool enable) override;
    void UpdateProperties() override;
};

struct ScanController : EffectCtrl { // a band of light runs over the model
    engine::Gradient ScanColor;
    glm::vec2 ScanTilling{1, 1}, ScanOffset{0, 0}, ScanDir{0, 1};
    float ScanPower = 1, ScanIntensity = 1;
    void UpdateAnim() override;
    void SetEffectCtrlEnable(bool enable) override;
    void UpdateProperties() override { Write(0, 0); }

  private:
    void Write(float colorAt, float place);
};

// Dissolves the model along a direction: by default from the top, for a model that is one unit high. Higher ones need a
// shorter DissolveDir. The edge of the remaining part glows, and parts may fly off before they disappear.
struct DissolveController : EffectCtrl {
    float DissolveClip = 0; // 2: complete, 0: gone
    glm::vec3 DissolveDir{0, -1, 0};
    float DissolveOffset = 0, DissolveSmoothness = 0.006f;
    engine::Color DissolveEdgeColor{255, 255, 255};
    float DissolveEdgeWidth = 0.001f;
    engine::Color DissolveLightColor{255, 255, 255};
    float DissolveLightWidth = 0.005f;
    bool EnableDissolveVertex = false;
    float DissolveVertexAmount = 1, DissolveVertexPower = 5, DissolveVertexOffset = 5, DissolveVertexAlphaClip = 0.5f;
    glm::vec3 _DissolveVertexScale{1};
    void UpdateAnim() override;
    void SetEffectCtrlEnable(bool enable) override;
    void UpdateProperties() override;
};

} // namespace client
