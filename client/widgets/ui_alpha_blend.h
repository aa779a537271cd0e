#pragma once
#include <string>

#include "client/widgets/image_material.h"

namespace client {

// Blends a second picture into the image beside it, through a mask that repeats along its fill: the marks of a bar.
class UIAlphaBlend : public engine::Component {
  public:
    static constexpr const char* MaterialPath = "Assets/Packages/Shaders/UI/UI_AlphaBlend.mat";

    std::string m_maskSprite, m_blendSprite;
    float m_scaleAmount = 1; // how often the mask repeats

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
