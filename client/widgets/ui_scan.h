#pragma once
#include <glm/vec2.hpp>
#include <string>

#include "client/widgets/image_material.h"
#include "engine/ui/mask.h"

namespace client {

// A shine effect: its image and everything below are visible only where a moving sprite covers them.
class UIScan : public engine::Mask {
  public:
    static constexpr const char* MaterialPath = "Assets/Packages/Shaders/UI/UI_Scan.mat";
    static constexpr const char* MaterialAddPath = "Assets/Packages/Shaders/UI/UI_Scan_Add.mat";

    bool m_UseAdd = false; // additive blending
    std::string m_MaskTex;
    glm::vec2 m_Offset{0}; // can be animated

    void SyncAlphaClip();
    void OnUpdate(float deltaTime);
    void OnEnable() override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    ImageMaterial m_material;
    glm::vec2 m_lastOffset{0};
};

} // namespace client
