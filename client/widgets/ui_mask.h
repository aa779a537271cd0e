#pragma once
#include <string>

#include "client/widgets/image_material.h"
#include "engine/ui/mask.h"

namespace client {

// A mask that clips its own image and everything below to the opaque part of a sprite.
class UIMask : public engine::Mask {
  public:
    static constexpr const char* MaterialPath = "Assets/Packages/Shaders/UI/UI_Mask.mat";

    std::string m_maskSprite;
    float m_alphaClip = 0;

    void SyncAlphaClip();
    void OnEnable() override;
    void OnDestroy() override;

  private:
    ImageMaterial m_material;
};

} // namespace client
