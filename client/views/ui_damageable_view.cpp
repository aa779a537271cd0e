#include "client/views/ui_damageable_view.h"

#include "client/bridge/entity_view_base.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/visibility.h"
#include "client/views/building_view.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/renderer.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"

namespace client {

COMPONENT(UIDamageableView, engine::Component, offset, leftCorrect, upCcorrect, showUI, showHealth, showShootText)

void UIDamageableView::OnAwake() {
    m_view = Owner().Get<EntityViewBase>();
    m_visibility = Owner().GetBelow<CameraVisibility>(engine::Which::All);
    if (!m_visibility)
        if (auto* renderer = Owner().GetBelow<engine::Renderer>(engine::Which::All))
            m_visibility = &renderer->Owner().Add<CameraVisibility>();
    for (const Object* each : Owner().AllObjects())
        for (engine::Component* component : each->Components())
            if (dynamic_cast<IVisibility*>(component)) m_parts.push_back(component);
}

bool UIDamageableView::IsVisible() const {
    return IsVisibleGlobal && (!m_visibility || m_visibility->IsVisible()) &&
           !BuildingView::IsCovered(Owner().WorldPosition());
}

void UIDamageableView::OnFrame() {
    const bool isVisible = IsVisible();
    if (isVisible == m_wasVisible) return;
    m_wasVisible = isVisible;
    if (!isVisible) UIDamageableInfo::RecycleInfo(m_info);
    if (isVisible && !m_info && showUI && m_view) {
        m_info = UIDamageableInfo::GetInfo();
        if (m_info) m_info->InitInfo(*m_view, showHealth, showShootText);
    }
    if (!m_visibility) return;
    for (const auto& part : m_parts)
        if (auto* shown = dynamic_cast<IVisibility*>(part.Get()))
            shown->UpdateVisibility(m_visibility->IsVisible(), false);
}
void UIDamageableView::OnLateFrame() {
    sim::Frame* frame = m_view && m_info && showUI ? VorlanTools::GetFrameVerified() : nullptr;
    if (!frame || !frame->Has<sim::Damageable>(m_view->EntityHandle)) return;
    m_info->UpdatePos(Owner().WorldPosition(), offset, leftCorrect, upCcorrect);
    m_info->UpdateInfo(*frame, m_view->EntityHandle);
}
void UIDamageableView::OnDisable() {
    UIDamageableInfo::RecycleInfo(m_info);
    m_wasVisible = false;
}

} // namespace client
