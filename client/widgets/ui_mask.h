#pragma once
#include <glm/vec2.hpp>
#include <string>

#include "engine/ui/mask.h"

namespace client {

// Cuts its own image and all below to the denser part of a picture.
class UIMask : public engine::Mask {
  public:
    static constexpr const char* MaterialPath = "Assets/Packages/Shaders/UI/UI_Mask.mat";

    std::string m_maskSprite;
    float m_alphaClip = 0;

    void SyncAlphaClip();
    void OnAwake() override;
    void OnEnable() override;
    void OnDestroy() override;

  private:
    const engine::Material* m_template = nullptr;
    engine::MaterialPtr m_material;
};

// A picture that moves over its own image and all below, and shows only what lies under it: a gleam.
class UIScan : public engine::Mask {
  public:
    static constexpr const char* MaterialPath = "Assets/Packages/Shaders/UI/UI_Scan.mat";
    static constexpr const char* MaterialAddPath = "Assets/Packages/Shaders/UI/UI_Scan_Add.mat";

    bool m_UseAdd = false; // adds light
    std::string m_MaskTex;
    glm::vec2 m_Offset{0}; // may be animated

    void SyncAlphaClip();
    void OnUpdate(float deltaTime);
    void OnAwake() override;
    void OnEnable() override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    const engine::Material *m_template = nullptr, *m_templateAdd = nullptr;
    engine::MaterialPtr m_material;
    glm::vec2 m_lastOffset{0};
};

} // namespace client
