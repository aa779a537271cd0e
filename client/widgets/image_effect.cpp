#include "client/widgets/image_effect.h"

#include <algorithm>

#include "client/framework/res_manager.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/material.h"
#include "engine/scene/object.h"
#include "engine/scene/time.h"
#include "engine/ui/image.h"
#include "engine/ui/sprite.h"

namespace client {

using glm::vec4;

COMPONENT(ImageEffect, engine::Component, m_Material, m_EffectType, m_Loop, m_Duration, m_AlphaStart, m_AlphaEnd,
          m_ScanLineColor, m_ScanCircleColor, m_ScaleFadeColor, m_ScanLineTex, m_ScanLineMask, m_ScanCircleTex,
          m_ScanCircleMask, m_ScaleFadeTex, m_ScaleFadeMask, m_ScanMoveDir, m_BlankRange, m_ScaleFadeBlankRatio,
          m_ScaleFadeStart, m_ScaleFadeEnd, m_EnableScaleFadeEx, m_ScaleFadeExDelay, m_ScaleFadeExDuration,
          m_ScaleFadeExStart, m_ScaleFadeExEnd, SetLoop)

static const engine::PropertyId ScanFactor = engine::Property("_ScanFactor");
static constexpr const char* LoopKeyword = "UI_IMAGE_EFFECT_LOOP";

engine::Image* ImageEffect::Image() const { return Owner().Get<engine::Image>(); }

engine::Material& ImageEffect::ImageEffectMat() {
    if (!m_ImageEffect) {
        const std::string& key = m_Material.IsSet() ? m_Material.Path : DefaultMaterialPath;
        const auto* original = ResManager::Instance().LoadAssetSync<engine::Material>(key);
        m_hasLook = original != nullptr;
        m_ImageEffect = original ? std::make_shared<engine::Material>(*original) : std::make_shared<engine::Material>();
    }
    return *m_ImageEffect;
}

static void SwitchKeyword(engine::Material& material, const char* keyword, bool isOn) {
    isOn ? material.EnableKeyword(keyword) : material.DisableKeyword(keyword);
}
void ImageEffect::SetScanGlowLoop(bool enable) { SwitchKeyword(ImageEffectMat(), LoopKeyword, enable); }
void ImageEffect::SetLoop(bool loop) {
    if (m_Loop == loop) return;
    m_Loop = loop;
    SetScanGlowLoop(loop);
}
void ImageEffect::SetImageEffectType() {
    engine::Material& material = ImageEffectMat();
    SwitchKeyword(material, "ENABLE_SCAN_LINE", IsScanLine());
    SwitchKeyword(material, "ENABLE_SCAN_CIRCLE", IsScanCircle());
    SwitchKeyword(material, "ENABLE_SCALE_FADE", IsScaleFade());
    SwitchKeyword(material, "ENABLE_SCALE_FADE_EX", IsScaleFade() && m_EnableScaleFadeEx);
}

void ImageEffect::SetShaderParam() {
    engine::PropertyBlock& values = ImageEffectMat().Values;
    auto set = [&values](const char* name, const auto& value) { values.Set(engine::Property(name), value); };
    auto picture = [&values](const char* name, const engine::Asset<engine::Texture>& texture) {
        if (!texture.IsSet()) return;
        const engine::Texture& found = engine::Load<engine::Texture>(texture);
        values.Set(engine::Property(name),
                   engine::TexturePtr(engine::TexturePtr(), const_cast<engine::Texture*>(&found)));
    };
    if (Image()) set("_UVRect", Image()->ActiveSprite().Uv);
    set("_ScanFactor", vec4(1));
    set("_ScanDirection", vec4(m_ScanMoveDir, 0, 0));
    set("_ScanAlpha", vec4(m_AlphaStart, m_AlphaEnd, 0, 0));
    const float blank = std::clamp(m_ScaleFadeBlankRatio, 0.f, 1.f) / 2;
    set("_BlankRect", vec4(blank, blank, 1 - blank, 1 - blank));
    set("_ScanLineColor", m_ScanLineColor);
    set("_ScanCircleColor", m_ScanCircleColor);
    set("_ScaleFadeColor", m_ScaleFadeColor);
    picture("_ScanLineTex", m_ScanLineTex);
    picture("_ScanLineMask", m_ScanLineMask);
    picture("_ScanCircleTex", m_ScanCircleTex);
    picture("_ScanCircleMask", m_ScanCircleMask);
    picture("_ScaleFadeTex", m_ScaleFadeTex);
    picture("_ScaleFadeMask", m_ScaleFadeMask);
    SetImageEffectType();
}

void ImageEffect::OnAwake() { SetShaderParam(); }

void ImageEffect::OnEnable() {
    SetShaderParam();
    if (m_hasLook && Image()) Image()->Material = m_ImageEffect;
    SetScanGlowLoop(m_Loop);
    if (!m_Loop) m_Time = m_Duration;
    if (IsScaleFade() && m_EnableScaleFadeEx) m_ScaleFadeExTime = m_ScaleFadeExDelay + m_ScaleFadeExDuration;
    engine::PropertyBlock& values = ImageEffectMat().Values;
    values.Set(engine::Property("_ScanLineTex_ST"), vec4(m_BlankRange, m_BlankRange, 0, 0));
    values.Set(engine::Property("_Param1"), vec4(m_Duration, m_ScaleFadeExDuration, m_AlphaStart, m_AlphaEnd));
    values.Set(engine::Property("_Param2"),
               vec4(m_ScaleFadeStart, m_ScaleFadeEnd, m_ScaleFadeExStart, m_ScaleFadeExEnd));
}
void ImageEffect::OnDisable() {
    if (Image() && Image()->Material == m_ImageEffect) Image()->Material = nullptr;
}
void ImageEffect::OnFrame() { OnUpdate(engine::Time::Delta()); }

static float Run(float& left, float length, float seconds) { // progress before this step, 0 to 1
    const float done = 1 - std::clamp(length > 0 ? left / length : 0.f, 0.f, 1.f);
    if (left > 0) left -= seconds;
    return done;
}
void ImageEffect::OnUpdate(float deltaTime) {
    if (m_Loop) return; // the shader animates loops by itself
    const float a = Run(m_Time, m_Duration, deltaTime), b = Run(m_ScaleFadeExTime, m_ScaleFadeExDuration, deltaTime);
    engine::PropertyBlock& values = ImageEffectMat().Values;
    if ((a > 0 && a < 1) || (b > 0 && b < 1)) values.Set(ScanFactor, vec4(a, b, 0, 0));
    if (m_Time > 0 || m_ScaleFadeExTime > 0) return;
    SetScanGlowLoop(false);
    values.Set(ScanFactor, vec4(1));
    SetEnabled(false);
}

} // namespace client
