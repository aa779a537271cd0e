#pragma once
#include <string>

#include "client/widgets/image_material.h"

namespace client {

// Blends a second sprite into the image on the same object, through a mask repeated along the fill direction, such as
// the marks of a health bar.
class UIAlphaBlend : public engine::Component {
  public:
    static constexpr const char* MaterialPath = "Assets/Packages/Shaders/UI/UI_AlphaBlend.mat";

    std::string m_maskSprite, m_blendSprite;
    float m_scaleAmount = 1; // number of repetitions of the mask

    float ScaleAmount() const { return m_scaleAmount; }
    void SetScaleAmount(float amount);
    void SyncScaleOffset();
    const engine::MaterialPtr& Material() const { return m_material.Get(); }

    void OnEnable() override;
    void OnDestroy() override;

  private:
    ImageMaterial m_material;
};

} // namespace client
