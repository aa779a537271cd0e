#pragma once
#include <cstdint>
#include <glm/vec2.hpp>

#include "engine/reflect/color.h"
#include "engine/render/texture.h"
#include "engine/ui/graphic.h"

namespace engine {
struct Image;
}
namespace client {

enum ImageEffectType : int32_t { ScanLine = 1, ScanCircle = 2, ScaleFade = 4 };

// Light effects on an image: a moving line, a growing ring, a fading frame. Plays each time it is enabled, or in a
// loop.
class ImageEffect : public engine::Component {
  public:
    static constexpr const char* DefaultMaterialPath = "Assets/Packages/Shaders/UI/UI_ImageEffect.mat";

    engine::Asset<engine::Material> m_Material; // unset: DefaultMaterialPath
    int32_t m_EffectType = 0;                   // combination of ImageEffectType bits
    bool m_Loop = false;
    float m_Duration = 1; // seconds
    float m_AlphaStart = 1, m_AlphaEnd = 1;
    engine::Color m_ScanLineColor, m_ScanCircleColor, m_ScaleFadeColor;
    engine::Asset<engine::Texture> m_ScanLineTex, m_ScanLineMask, m_ScanCircleTex, m_ScanCircleMask, m_ScaleFadeTex,
        m_ScaleFadeMask;
    glm::vec2 m_ScanMoveDir{0, -1};
    float m_BlankRange = 1;
    float m_ScaleFadeBlankRatio = 0.2f, m_ScaleFadeStart = 0.1f, m_ScaleFadeEnd = 0.9f;
    bool m_EnableScaleFadeEx = false; // plays the frame effect a second time
    float m_ScaleFadeExDelay = 0.5f, m_ScaleFadeExDuration = 1, m_ScaleFadeExStart = 0, m_ScaleFadeExEnd = 1;

    bool IsScanLine() const { return m_EffectType & ScanLine; }
    bool IsScanCircle() const { return m_EffectType & ScanCircle; }
    bool IsScaleFade() const { return m_EffectType & ScaleFade; }
    bool Loop() const { return m_Loop; }
    void SetLoop(bool loop);
    engine::Material& ImageEffectMat(); // a copy for this image
    void SetScanGlowLoop(bool enable);
    void SetShaderParam();
    void SetImageEffectType();
    void OnUpdate(float deltaTime);

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override; // restores the default material, so that the image can be batched again
    void OnFrame() override;

  private:
    engine::Image* Image() const;
    float m_ScaleFadeExTime = 0, m_Time = 0; // remaining time in seconds
    engine::MaterialPtr m_ImageEffect;
    bool m_hasLook = false; // the material was found
};

} // namespace client
