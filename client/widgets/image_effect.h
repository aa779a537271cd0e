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

// Light that runs over an image: a line, a ring, a frame; once whenever it is enabled, or for ever.
class ImageEffect : public engine::Component {
  public:
    static constexpr const char* DefaultMaterialPath = "Assets/Packages/Shaders/UI/UI_ImageEffect.mat";

    engine::Asset<engine::Material> m_Material; // none: the usual one
    int32_t m_EffectType = 0;                   // ImageEffectType, added up
    bool m_Loop = false;
    float m_Duration = 1;
    float m_AlphaStart = 1, m_AlphaEnd = 1;
    engine::Color m_ScanLineColor, m_ScanCircleColor, m_ScaleFadeColor;
    engine::Asset<engine::Texture> m_ScanLineTex, m_ScanLineMask, m_ScanCircleTex, m_ScanCircleMask, m_ScaleFadeTex,
        m_ScaleFadeMask;
    glm::vec2 m_ScanMoveDir{0, -1};
    float m_BlankRange = 1;
    float m_ScaleFadeBlankRatio = 0.2f, m_ScaleFadeStart = 0.1f, m_ScaleFadeEnd = 0.9f;
    bool m_EnableScaleFadeEx = false; // the frame runs a second time
    float m_ScaleFadeExDelay = 0.5f, m_ScaleFadeExDuration = 1, m_ScaleFadeExStart = 0, m_ScaleFadeExEnd = 1;

    bool IsScanLine() const { return m_EffectType & ScanLine; }
    bool IsScanCircle() const { return m_EffectType & ScanCircle; }
    bool IsScaleFade() const { return m_EffectType & ScaleFade; }
    bool Loop() const { return m_Loop; }
    void SetLoop(bool loop);
    engine::Material& ImageEffectMat(); // the image's own copy
    void SetScanGlowLoop(bool enable);
    void SetShaderParam();
    void SetImageEffectType();
    void OnUpdate(float deltaTime);

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override; // at rest the image is drawn with all others
    void OnFrame() override;

  private:
    engine::Image* Image() const;
    float m_ScaleFadeExTime = 0, m_Time = 0; // left
    engine::MaterialPtr m_ImageEffect;
    bool m_hasLook = false; // its material is there
};

} // namespace client
