#include "client/widgets/ui_particles.h"

#include "client/framework/res_manager.h"
#include "common/errors.h"
#include "engine/reflect/register.h"
#include "engine/ui/image.h"

namespace client {

using namespace engine;

COMPONENT(UIParticlesManager, Component, StencilID)
COMPONENT(UIParticlesMask, engine::Mask, ForceRefresh, m_RenderType, EnableAlphaClip, AlphaClip)
COMPONENT(UIParticlesController, Component, m_ParticlesMask, m_RenderType)

// Values of the shaders' properties _StencilComp and _StencilOp.
enum StencilTest { Equal = 3, LessEqual = 4, Greater = 5, GreaterEqual = 7, Always = 8 };
enum StencilStep { Replace = 2, IncrementSaturate = 3 };

static const PropertyId ParticlesMask = Property("_ParticlesMask"), StencilComp = Property("_StencilComp"),
                        StencilOp = Property("_StencilOp"), ColorMask = Property("_ColorMask"),
                        AlphaClipId = Property("_AlphaClip"), Stencil = Property("_Stencil");
static constexpr const char* AlphaClipKeyword = "VESKO_UI_ALPHACLIP";

static void Set(engine::Material& material, PropertyId id, float value) {
    if (material.HasProperty(id)) material.Values.Set(id, value);
}

void UIParticlesManager::UpdateUIParticlesMask(const Object& parent, int32_t stencil) {
    bool hasMask = false;
    for (const Object* child : parent.Children())
        if (auto* mask = child->Get<UIParticlesMask>()) {
            hasMask = true;
            mask->StencilID = mask->m_RenderType == UIMaskType::Mask ? stencil - 1 : stencil;
            mask->UpdateStencilID();
        }
    for (const Object* child : parent.Children()) UpdateUIParticlesMask(*child, hasMask ? stencil + 1 : stencil);
}

void UIParticlesMask::OnEnable() {
    const auto* original = ResManager::Instance().LoadAssetSync<engine::Material>(MaterialPath, this);
    if (!original) return;
    m_material = std::make_shared<engine::Material>(*original);
    if (auto* image = Owner().Get<Image>()) image->Material = m_material;
    UpdateStencilID();
}
void UIParticlesMask::OnDisable() {
    if (m_material) Set(*m_material, ParticlesMask, 0);
}
void UIParticlesMask::OnDestroy() { ResManager::Instance().ReleaseAsset(this); }

void UIParticlesMask::UpdateStencilID() {
    if (!m_material) return;
    const bool isMask = m_RenderType == UIMaskType::Mask;
    Set(*m_material, ParticlesMask, float(StencilID));
    Set(*m_material, StencilComp, isMask ? Equal : ForceRefresh ? Always : GreaterEqual);
    Set(*m_material, StencilOp, isMask ? IncrementSaturate : Replace);
    Set(*m_material, ColorMask, 15); // all channels
    Set(*m_material, AlphaClipId, AlphaClip);
    EnableAlphaClip ? m_material->EnableKeyword(AlphaClipKeyword) : m_material->DisableKeyword(AlphaClipKeyword);
}

void UIParticlesController::UpdateUIParticlesRenderer() {
    if (!m_ParticlesMask) return;
    const auto test = [this] {
        switch (m_RenderType) {
        case UIParticlesType::Front:
            return LessEqual;
        case UIParticlesType::Back:
            return Greater;
        case UIParticlesType::Mask:
            return Equal;
        }
        throw common::ArgumentOutOfRangeError("m_RenderType");
    };
    for (Renderer* each : Owner().AllBelow<Renderer>(Which::All)) {
        engine::Material& material = each->OwnMaterial();
        if (!material.HasProperty(Stencil)) continue;
        material.Values.Set(Stencil, float(m_ParticlesMask->StencilID));
        Set(material, StencilComp, float(test()));
    }
}

} // namespace client
