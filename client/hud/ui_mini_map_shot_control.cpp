#include "client/hud/ui_mini_map_shot_control.h"

#include "client/hud/ui_mini_map.h"
#include "engine/reflect/register.h"

namespace client {

using glm::vec2;

COMPONENT(UIMiniMapShotControl, SimViewCallbacks, shotItem)

void UIMiniMapShotControl::OnAwake() {
    Instance = this;
    m_shotPool = std::make_unique<Marks::Pool>(shotItem, &Owner(), 21);
}
void UIMiniMapShotControl::OnEnable() {
    SimViewCallbacks::OnEnable();
    Clear();
}
void UIMiniMapShotControl::OnDisable() {
    SimViewCallbacks::OnDisable();
    Clear();
}
void UIMiniMapShotControl::Clear() {
    while (!m_shotList.empty()) Remove(*m_shotList.back());
}
void UIMiniMapShotControl::Remove(UIShotItem& item) {
    m_shotPool->Recycle(item.Owner());
    std::erase_if(m_shotList, [&](const Ref<UIShotItem>& each) { return each.Get() == &item; });
}

void UIMiniMapShotControl::ShowShot(float x, float z) {
    Object& object = m_shotPool->Take();
    object.SetActive(true);
    auto& item = *object.Get<UIShotItem>();
    item.SetPoint({x, z});
    m_shotList.push_back(&item);
    Place(item, [this](UIShotItem& done) { Remove(done); });
}
void UIMiniMapShotControl::OnUpdateView(sim::Frame&) {
    for (const Ref<UIShotItem>& item : m_shotList) Place(*item);
}
void UIMiniMapShotControl::Place(UIShotItem& item, UIShotItem::Callback callback) {
    item.Owner().Rect->Position = UIMiniMap::GetLocalPosition(item.ePoint.x, item.ePoint.y);
    const vec2 at = UIMiniMap::UpdateViewLocalPosition(item.Owner(), item.width);
    item.UpdateData(at, at - vec2(UIMiniMap::SelfPoint), std::move(callback));
    const float fromMiddle = glm::distance(at, vec2(UIMiniMap::CenterPoint));
    item.UpdateArrow(fromMiddle > UIMiniMap::LimitLength * 0.5f - item.width - 2);
}

} // namespace client
