#pragma once
#include <glm/vec2.hpp>

#include "client/effects/effect_ctrl.h"
#include "engine/animation/gradient.h"

// Effects on the surface of a whole model, while their object is shown. They run once, or for ever.
namespace client {

struct BlinkController : EffectCtrl { // flashes; hits don't show meanwhile
    Color BlinkColor{255, 255, 255};
    float BlinkIntensity = 0;
    void UpdateAnim() override;
    void SetEffectCtrlEnable(bool enable) override;
    void UpdateProperties() override;
};

struct GlowController : EffectCtrl { // a bright edge
    Color GlowColor{255, 255, 255};
    float GlowIntensity = 0;
    void UpdateAnim() override;
    void SetEffectCtrlEnable(bool enable) override;
    void UpdateProperties() override;
};

struct ScanController : EffectCtrl { // a band of light runs over it
    Gradient ScanColor;
    glm::vec2 ScanTilling{1, 1}, ScanOffset{0, 0}, ScanDir{0, 1};
    float ScanPower = 1, ScanIntensity = 1;
    void UpdateAnim() override;
    void SetEffectCtrlEnable(bool enable) override;
    void UpdateProperties() override { Write(0, 0); }

  private:
    void Write(float colorAt, float place);
};

// Falls to pieces along a way: by itself from the top of a model that is one unit high. "DissolveDir" is shorter for
// higher ones. The rim of what is left shines, and what is about to go may fly off.
struct DissolveController : EffectCtrl {
    float DissolveClip = 0; // 2 is whole, 0 is gone
    glm::vec3 DissolveDir{0, -1, 0};
    float DissolveOffset = 0, DissolveSmoothness = 0.006f;
    Color DissolveEdgeColor{255, 255, 255};
    float DissolveEdgeWidth = 0.001f;
    Color DissolveLightColor{255, 255, 255};
    float DissolveLightWidth = 0.005f;
    bool EnableDissolveVertex = false;
    float DissolveVertexAmount = 1, DissolveVertexPower = 5, DissolveVertexOffset = 5, DissolveVertexAlphaClip = 0.5f;
    glm::vec3 _DissolveVertexScale{1};
    void UpdateAnim() override;
    void SetEffectCtrlEnable(bool enable) override;
    void UpdateProperties() override;
};

} // namespace client
