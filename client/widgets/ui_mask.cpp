#include "client/widgets/ui_mask.h"

#include "client/widgets/widget_tools.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"

namespace client {

COMPONENT(UIMask, engine::Mask, m_maskSprite, m_alphaClip)

void UIMask::OnEnable() {
    m_material.Copy(MaterialPath, *this);
    SyncAlphaClip();
}
void UIMask::OnDestroy() { m_material.Release(); }

void UIMask::SyncAlphaClip() {
    picture = m_maskSprite;
    threshold = m_alphaClip;
    m_material.Set("_MaskTex", PictureOf(m_maskSprite, engine::WhiteTexture()));
    m_material.Set("_AlphaClip", m_alphaClip);
    m_material.Show();
}

} // namespace client
