#include "client/hud/ui_kda_billboard.h"

#include <algorithm>

#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/logger_manager.h"
#include "client/framework/res_manager.h"
#include "client/tables/prop_asset_config.h"
#include "client/widgets/duv_text.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"

namespace client {

COMPONENT(UIKdaBillBoardBase, engine::Component, killNode, fallNode, deathNameText)
COMPONENT(UIKdaBillboardItem, UIKdaBillBoardBase, killNameText, weaponImage, killTypeNode, fallTypeNode)
COMPONENT(UIKdaBillboardPoisonItem, UIKdaBillBoardBase)
COMPONENT(UIKdaBillboard, engine::Component, itemMaxCount, minShowTime, showTime, itemContent, item, poisonItem)

// --- An entry

void UIKdaBillBoardBase::Begin(sim::Frame& frame, const KdaEntry& news, float showTime, float minShowTime, Call remove,
                               Call reachMin) {
    SetShown(&Owner(), true);
    m_remove = std::move(remove);
    m_reachMin = std::move(reachMin);
    m_showTime = showTime;
    m_minShowTime = minShowTime;
    isReachMin = false;
    SetShown(killNode, !news.IsFall);
    SetShown(fallNode, news.IsFall);
    ShowName(*deathNameText, frame, news.Victim);
}
void UIKdaBillBoardBase::OnFrame() {
    if (m_showTime < 0) return;
    m_minShowTime -= engine::Time::Delta();
    m_showTime -= engine::Time::Delta();
    if (m_minShowTime <= 0 && !isReachMin) {
        isReachMin = true;
        m_reachMin(*this);
    }
    if (m_showTime > 0 || !Owner().IsActive()) return; // m_reachMin may have replaced this entry
    m_showTime = -1;
    m_remove(*this);
}
void UIKdaBillBoardBase::ShowName(engine::Text& text, sim::Frame& frame, lockstep::EntityHandle who) {
    const RoomData* data = RoomData::GetData(who);
    const auto* avatar = frame.TryGet<sim::Avatar>(who);
    text.text = data && !data->Name.empty() ? data->Name : avatar ? std::to_string(avatar->AvatarId) : "";
}

void UIKdaBillboardItem::InitData(sim::Frame& frame, const KdaEntry& news) {
    const bool isWeapon = news.HarmSource == sim::HarmSource::Weapon;
    SetShown(weaponImage, isWeapon);
    SetShown(killTypeNode, !isWeapon && !news.IsFall);
    SetShown(fallTypeNode, !isWeapon && news.IsFall);
    if (isWeapon) {
        const int32_t id = sim::WeaponUtils::Weapon(frame, news.Killer).WeaponId;
        if (id != 0 && id != m_lastWeaponId) {
            m_lastWeaponId = id;
            SetSprite(*weaponImage, ResManager::Instance().LoadAssetSync(PropAssetConfig::GetAssetPropData(id).sprite));
        }
    }
    ShowName(*killNameText, frame, news.Killer);
}

// --- The feed

void UIKdaBillboard::OnAwake() {
    constexpr int MaxPooled = 21;
    minShowTime = std::min(minShowTime, showTime);
    SetShown(item, false);
    SetShown(poisonItem, false);
    m_itemPool = std::make_unique<Marks::Pool>(item, itemContent.Get(), MaxPooled);
    m_poisonPool = std::make_unique<Marks::Pool>(poisonItem, itemContent.Get(), MaxPooled);
}
void UIKdaBillboard::OnEnable() {
    m_billboards.clear();
    while (!m_itemList.empty()) RemoveNode(*m_itemList.back());
    lockstep::SimEventDispatcher::Subscribe<sim::EventKdaBillboard>(
        this, [this](sim::EventKdaBillboard& e) { OnKdaBillboardEvent(e); });
}
void UIKdaBillboard::OnDisable() { lockstep::SimEventDispatcher::UnsubscribeAll(this); }

void UIKdaBillboard::OnKdaBillboardEvent(sim::EventKdaBillboard& e) {
    if (LoggerManager::IsOpenUInfo)
        LoggerManager::UInfo("show kda board: ", e.Killer.Index, e.Victim.Index, int(e.HarmSource), bool(e.IsFall));
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || !frame->Exists(e.Killer)) return;
    if (e.IsFall && frame->TeamPlayerNum() == 1) return; // solo players can't be revived: they die at once
    m_billboards.push_back({e.Killer, e.Victim, e.HarmSource, bool(e.IsFall)});
    ShowKadItem();
}
void UIKdaBillboard::ShowKadItem() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || m_billboards.empty()) return;
    if (int32_t(m_itemList.size()) >= itemMaxCount) {
        if (!m_itemList[0]->isReachMin) return;
        RemoveNode(*m_itemList[0]);
    }
    const KdaEntry news = m_billboards.front();
    m_billboards.pop_front();
    const bool isPoison = frame->Has<sim::PoisonCircle>(news.Killer) || frame->Has<sim::Npc>(news.Killer);
    // The killer's entity is gone: skip this kill.
    if (!isPoison && !frame->Has<sim::Avatar>(news.Killer)) return ShowKadItem();
    Object& made = (isPoison ? m_poisonPool : m_itemPool)->Take();
    auto* notice = made.Get<UIKdaBillBoardBase>();
    notice->Begin(
        *frame, news, showTime, minShowTime, [this](UIKdaBillBoardBase& old) { RemoveNode(old); },
        [this](UIKdaBillBoardBase&) { ShowKadItem(); });
    if (!isPoison) static_cast<UIKdaBillboardItem*>(notice)->InitData(*frame, news);
    m_itemList.push_back(notice);
}
void UIKdaBillboard::RemoveNode(UIKdaBillBoardBase& notice) {
    std::erase(m_itemList, Ref<UIKdaBillBoardBase>(&notice));
    (notice.isPoison ? m_poisonPool : m_itemPool)->Recycle(notice.Owner());
}

} // namespace client
