#include "client/effects/surface_effects.h"

#include "client/bridge/vorlan_tools.h"
#include "client/effects/effect_controller.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/time.h"

namespace client {

using namespace engine;

COMPONENT(BlinkController, EffectCtrl, BlinkColor, BlinkIntensity)
COMPONENT(GlowController, EffectCtrl, GlowColor, GlowIntensity)
COMPONENT(ScanController, EffectCtrl, ScanColor, ScanTilling, ScanOffset, ScanDir, ScanPower, ScanIntensity)
COMPONENT(DissolveController, EffectCtrl, DissolveClip, DissolveDir, DissolveOffset, DissolveSmoothness,
          DissolveEdgeColor, DissolveEdgeWidth, DissolveLightColor, DissolveLightWidth, EnableDissolveVertex,
          DissolveVertexAmount, DissolveVertexPower, DissolveVertexOffset, DissolveVertexAlphaClip,
          _DissolveVertexScale)

static constexpr int SurfaceQueue = 2410;

// --- Blink

void BlinkController::SetEffectCtrlEnable(bool enable) {
    if (m_EffectCtrl) m_EffectCtrl->BlinkPriority = enable ? 255 : 0;
    SetKeyword("ENABLE_BLINK", enable, SurfaceQueue);
}
void BlinkController::UpdateProperties() {
    m_Properties.Set(engine::BlinkColor, BlinkColor);
    m_Properties.Set(engine::BlinkIntensity, BlinkIntensity);
}
void BlinkController::UpdateAnim() {
    if (const float part = Progress(true); part >= 0) m_Properties.Set(engine::BlinkIntensity, AnimCurve.At(part));
}

// --- Glow

static const PropertyId GlowPower = Property("_GlowPower");
void GlowController::SetEffectCtrlEnable(bool enable) {
    SetKeyword("ENABLE_GLOW", enable, SurfaceQueue);
    sim::Frame* frame = enable || !m_EffectCtrl ? nullptr : VorlanTools::GetFrameVerified();
    if (frame) m_EffectCtrl->OnUpdateCamera(*frame); // restores the glow that marks its team
}
void GlowController::UpdateProperties() {
    m_Properties.Set(engine::GlowColor, GlowColor);
    m_Properties.Set(GlowPower, GlowIntensity);
}
void GlowController::UpdateAnim() {
    if (const float part = Progress(true); part >= 0) m_Properties.Set(GlowPower, AnimCurve.At(part));
}

// --- Scan

void ScanController::SetEffectCtrlEnable(bool enable) { SetKeyword("ENABLE_SCAN", enable); }
void ScanController::Write(float colorAt, float place) {
    static const PropertyId color = Property("_ScanColor"), tiling = Property("_Scan_ST"),
                            params1 = Property("_ScanParams1"), params2 = Property("_ScanParams2");
    m_Properties.Set(color, ScanColor.At(colorAt));
    m_Properties.Set(params1, glm::vec4(ScanDir, ScanPower, ScanIntensity));
    m_Properties.Set(params2, glm::vec4(place, 0, 0, 0));
    m_Properties.Set(tiling, glm::vec4(ScanTilling, ScanOffset));
}
void ScanController::UpdateAnim() {
    const double round = AnimTime * Time::Now();
    const float part = Loop ? float(round - std::trunc(round)) : Progress(false);
    if (part < 0) return;
    const float value = AnimCurve.At(part);
    Write(value, value);
}

// --- Dissolve

void DissolveController::SetEffectCtrlEnable(bool enable) {
    SetKeyword("ENABLE_DISLOVE", enable, SurfaceQueue);
    if (EnableDissolveVertex || !enable) SetKeyword("ENABLE_DISLOVE_VERTEX", enable);
}
void DissolveController::UpdateProperties() {
    auto set = [this](const char* name, auto value) { m_Properties.Set(Property(name), value); };
    m_Properties.Set(engine::DissolveClip, DissolveClip);
    set("_DissolveDir", glm::vec4(DissolveDir, DissolveOffset));
    set("_DissolveSmoothness", DissolveSmoothness);
    set("_DissolveEdgeColor", DissolveEdgeColor);
    set("_DissolveEdgeWidth", DissolveEdgeWidth);
    set("_DissolveLightColor", DissolveLightColor);
    set("_DissolveLightWidth", DissolveLightWidth);
    set("_DissolveVertexAmount", DissolveVertexAmount);
    set("_DissolveVertexPower", DissolveVertexPower);
    set("_DissolveVertexOffset", DissolveVertexOffset);
    set("_DissolveVertexScale", glm::vec4(_DissolveVertexScale, DissolveVertexAlphaClip));
}
void DissolveController::UpdateAnim() {
    if (const float part = Progress(false); part >= 0) m_Properties.Set(engine::DissolveClip, AnimCurve.At(part));
}

} // namespace client
