#include "client/widgets/ui_alpha_blend.h"

#include "client/widgets/widget_tools.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"

namespace client {

using glm::vec4;

COMPONENT(UIAlphaBlend, engine::Component, m_maskSprite, m_blendSprite, m_scaleAmount, SetScaleAmount)

void UIAlphaBlend::OnEnable() {
    m_material.Copy(MaterialPath, *this);
    SyncScaleOffset();
}
void UIAlphaBlend::OnDestroy() { m_material.Release(); }

void UIAlphaBlend::SetScaleAmount(float amount) {
    m_scaleAmount = amount;
    SyncScaleOffset();
}
void UIAlphaBlend::SyncScaleOffset() {
    const auto* image = Owner().Get<engine::Image>();
    const bool isUpright = image && (image->fillMethod == engine::Fill::Up || image->fillMethod == engine::Fill::Down);
    m_material.Set("_MaskTex", PictureOf(m_maskSprite, engine::WhiteTexture()));
    m_material.Set("_BlendTex", PictureOf(m_blendSprite, engine::BlackTexture()));
    m_material.Set("_MaskTex_ST", isUpright ? vec4(1, m_scaleAmount, 0, 0) : vec4(m_scaleAmount, 1, 0, 0));
    m_material.Show();
}

} // namespace client
