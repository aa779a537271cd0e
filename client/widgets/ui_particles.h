#pragma once
#include "common/enum_names.h"
#include "engine/render/renderer.h"
#include "engine/ui/mask.h"

// Clipping of particle effects in panels with nested masks. The manager assigns stencil ids to the masks by their
// depth; masks and effects pass the ids to their materials.
namespace client {
using engine::Object, engine::Ref;

enum class UIMaskType : int32_t { Image, Mask };
ENUM_NAMES(UIMaskType, Image, Mask)
// Where an effect is visible: inside its mask, outside it, or inside but not within deeper masks.
enum class UIParticlesType : int32_t { Front, Back, Mask };
ENUM_NAMES(UIParticlesType, Front, Back, Mask)

struct UIParticlesManager : engine::Component {
    int32_t StencilID = 1; // id of the first level
    static void UpdateUIParticlesMask(const Object& parent, int32_t stencil);
    void OnEnable() override { UpdateUIParticlesMask(Owner(), StencilID); }
};

class UIParticlesMask : public engine::Mask {
  public:
    static constexpr const char* MaterialPath = "Assets/Packages/Shaders/UI/UI_ParticlesMask.mat";

    int32_t StencilID = 0; // assigned by the manager
    bool ForceRefresh = false;
    UIMaskType m_RenderType = UIMaskType::Image;
    bool EnableAlphaClip = true;
    float AlphaClip = 0;

    void UpdateStencilID();
    const engine::Material* OwnMaterial() const { return m_material.get(); } // null: never enabled
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;

  private:
    engine::MaterialPtr m_material;
};

struct UIParticlesController : engine::Component {
    Ref<UIParticlesMask> m_ParticlesMask;
    UIParticlesType m_RenderType = UIParticlesType::Front;
    void UpdateUIParticlesRenderer();
    void OnEnable() override { UpdateUIParticlesRenderer(); }
};

} // namespace client
