#include "client/hud/ui_prop_show.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/res_manager.h"
#include "client/framework/ui_manager.h"
#include "client/tables/prop_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/ui_node_item.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/events.h"
#include "sim/tables/prop_config.h"

namespace client {

COMPONENT(UIPropShowItem, engine::Component, bgItem, iconImg, descText, isWeapon)
COMPONENT(UIPropShow, engine::Component, itemMaxCount, showTime, itemContent, propItem, weaponItem)

void UIPropShowItem::InitData(const AssetPropData& data, std::function<void(UIPropShowItem&)> remove, float showTime,
                              bool weapon) {
    isWeapon = weapon;
    m_remove = std::move(remove);
    m_delayTimer = showTime;
    SetShown(&Owner(), true);
    SetSprite(*iconImg, ResManager::Instance().LoadAssetSync(data.sprite));
    descText->SetTextKey(data.nameKey);
    bgItem->SetNode(data.quality);
}
void UIPropShowItem::OnFrame() {
    if (m_delayTimer <= 0 || (m_delayTimer -= engine::Time::Delta()) > 0) return;
    m_delayTimer = 0;
    m_remove(*this);
}

void UIPropShow::OnAwake() {
    constexpr int MaxPooled = 15;
    UIManager::Instance().SetAnchorsOffset(itemContent.Get(), true, 0.01f); // avoids the screen's notch
    SetShown(propItem, false);
    SetShown(weaponItem, false);
    m_propPool = std::make_unique<Marks::Pool>(propItem, itemContent.Get(), MaxPooled);
    m_weaponPool = std::make_unique<Marks::Pool>(weaponItem, itemContent.Get(), MaxPooled);
}
void UIPropShow::OnEnable() {
    lockstep::SimEventDispatcher::Subscribe<sim::EventSelectProp>(this,
                                                                  [this](sim::EventSelectProp& e) { OnSelectProp(e); });
}
void UIPropShow::OnDisable() {
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    while (!m_itemList.empty()) RemoveNode(*m_itemList[0]); // the next battle starts with an empty list
}

void UIPropShow::OnSelectProp(sim::EventSelectProp& e) {
    if (e.Entity != CameraFollow::Followed() || !CameraFollow::IsFollowSelf()) return;
    const AssetPropData& data = PropAssetConfig::GetAssetPropData(e.PropId);
    if (!data.showPick) return;
    if (int32_t(m_itemList.size()) >= itemMaxCount) RemoveNode(*m_itemList[0]);
    const bool isWeapon = sim::PropConfig::GetPropDataById(e.PropId).PropType == sim::PropType::Weapon;
    Object& made = (isWeapon ? m_weaponPool : m_propPool)->Take();
    made.MoveToFront(); // to the end of the list
    auto* item = made.Get<UIPropShowItem>();
    item->InitData(data, [this](UIPropShowItem& old) { RemoveNode(old); }, showTime, isWeapon);
    m_itemList.push_back(item);
}
void UIPropShow::RemoveNode(UIPropShowItem& item) {
    std::erase(m_itemList, engine::Ref<UIPropShowItem>(&item));
    (item.isWeapon ? m_weaponPool : m_propPool)->Recycle(item.Owner());
}

} // namespace client
