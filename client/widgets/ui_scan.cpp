#include "client/widgets/ui_scan.h"

#include "client/widgets/widget_tools.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/maths.h"
#include "engine/scene/time.h"

namespace client {

COMPONENT(UIScan, engine::Mask, m_UseAdd, m_MaskTex, m_Offset)

void UIScan::OnEnable() { SyncAlphaClip(); }
void UIScan::OnDestroy() {
    if (auto* image = Owner().Get<engine::Image>()) image->Material = nullptr;
    m_material.Release();
}

void UIScan::SyncAlphaClip() {
    picture = m_MaskTex;
    m_lastOffset = PictureOffset = m_Offset;
    m_material.Copy(m_UseAdd ? MaterialAddPath : MaterialPath, *this);
    m_material.Set("_MaskTex", PictureOf(m_MaskTex, engine::WhiteTexture()));
    m_material.Set("_Offset", glm::vec4(m_Offset, 0, 0));
    m_material.Show();
}
void UIScan::OnFrame() { OnUpdate(engine::Time::Delta()); }
void UIScan::OnUpdate(float) {
    if (engine::IsSame(m_Offset, m_lastOffset)) return;
    m_lastOffset = PictureOffset = m_Offset;
    m_material.Set("_Offset", glm::vec4(m_Offset, 0, 0));
}

} // namespace client
