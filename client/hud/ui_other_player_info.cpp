#include "client/hud/ui_other_player_info.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_base.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/object_tools.h"
#include "client/hud/ui_health_view.h"
#include "client/hud/ui_status_widgets.h"
#include "client/input/indicator.h"
#include "client/input/ui_attack_control.h"
#include "client/tables/avatar_asset_config.h"
#include "client/widgets/marks.h"
#include "engine/reflect/register.h"
#include "engine/ui/group.h"
#include "engine/ui/text.h"
#include "lockstep/session/dispatcher.h"
#include "sim/combat/weapon_utils.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"

namespace client {

using sim::CombatState;

COMPONENT(UIOtherPlayerInfo, UIPlayerInfo, assistNode, aimNode, teamColor, enemyColor)

// --- The pool

common::ObjectPool<UIOtherPlayerInfo::Item>& UIOtherPlayerInfo::InfoPool() {
    constexpr int MaxPooled = 30;
    static common::ObjectPool<Item> pool(MaxPooled, &CreateInfo, &DestroyInfo);
    return pool;
}
UIOtherPlayerInfo::Item UIOtherPlayerInfo::GetInfo() {
    Item info = InfoPool().Get();
    return info ? info : CreateInfo(); // the pooled one was destroyed with its scene
}
UIOtherPlayerInfo::Item UIOtherPlayerInfo::CreateInfo() {
    Object* made = ObjectTools::AddUIGameObject(Path, Layer);
    if (made) made->MoveToBack(); // below the followed player's panel
    return made ? made->Get<UIOtherPlayerInfo>() : nullptr;
}
void UIOtherPlayerInfo::DestroyInfo(Item info) {
    if (info) info->Owner().Destroy();
}
void UIOtherPlayerInfo::RecycleInfo(Item& info) {
    const Item old = std::exchange(info, nullptr);
    if (!old) return;
    SetShown(old, false);
    old->m_view = nullptr;
    InfoPool().Recycle(old);
}

void UIOtherPlayerInfo::Init(EntityViewBase& view) {
    m_view = &view;
    m_entity = view.EntityHandle;
    m_hideTick = 0;
    SetShown(&Owner(), true);
    ShowNumbers();
}

// --- Simulation events

void UIOtherPlayerInfo::OnEnable() {
    UIPlayerInfo::OnEnable();
    Listen();
    OnLateFrame();
}
void UIOtherPlayerInfo::Listen() {
    using lockstep::SimEventDispatcher::Subscribe;
    auto place = [this](lockstep::EntityHandle entity) {
        const sim::Frame* frame = VorlanTools::GetFrameVerified();
        if (entity != m_entity || !m_view || !frame || frame->GameStatus() == sim::GameStatus::End) return false;
        UpdatePos(m_view->Owner().WorldPosition(), m_height);
        return true;
    };
    Subscribe<sim::EventTransfer>(this, [place](sim::EventTransfer& e) { place(e.Entity); });
    Subscribe<sim::EventRebirth>(this, [this, place](sim::EventRebirth& e) {
        if (place(e.Entity)) healthView->InitEntity(m_entity, true);
    });
    Subscribe<sim::EventAvatarPropertyChange>(this, [this](sim::EventAvatarPropertyChange& e) {
        using sim::RecoverType;
        if (e.Target == m_entity && e.Val < 0 &&
            (e.Type == RecoverType::Health || e.Type == RecoverType::BaseArmor || e.Type == RecoverType::ReplyHealth))
            PlayInjured();
    });
    Subscribe<sim::EventOnMsg>(this, [this](sim::EventOnMsg& e) {
        if (e.Type == 0 && e.Entity == m_entity) ShowEmote(e.Value);
    });
}

// --- At each view update

void UIOtherPlayerInfo::UpdatePos(glm::vec3 position, float height) {
    m_at = position;
    m_height = height;
    PointOf(Owner().Rect->Position);
}

// The panel must not reveal where a hidden player is.
bool UIOtherPlayerInfo::IsBodyShown(const sim::Frame& frame, const RoomData* data) const {
    return UIPlayerInfo::IsBodyShown(frame) && (!data || data->IsSeen());
}

void UIOtherPlayerInfo::UpdateData() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    SetShown(showNode, frame && !IsWaiting(*frame));
    if (!frame || !m_view) return;
    m_entity = m_view->EntityHandle;
    if (!m_entity) return;
    const RoomData* data = RoomData::GetData(m_entity);
    const auto* kda = frame->TryGet<sim::KdaRecord>(m_entity);
    const bool isOver = frame->GameStatus() == sim::GameStatus::End;
    m_hideTick = kda && kda->DeadTic ? kda->DeadTic : isOver ? frame->Global()->GameEndTick : 0;
    const bool isShown = IsBodyShown(*frame, data);
    SetShown(node, isShown);
    const auto* avatar = frame->TryGet<sim::Avatar>(m_entity);
    const auto* squad = frame->TryGet<sim::SquadFlag>(m_entity);
    if (!isShown || !avatar || !squad) return;
    UpdateHero(*avatar);
    if (data) UpdateName(data->Name);
    if (const auto* fsm = frame->TryGet<sim::CombatFsm>(m_entity)) {
        UpdateHealth(*frame, *fsm);
        UpdateTeam(squad->Flag);
        UpdateStatus(*frame, *fsm);
    }
    if (timeProgressItem) timeProgressItem->UpdateData(*frame, m_entity);
    if (data) UpdateInvisible(*data);
    UpdateFind1002();
    m_widgets.SetE(m_entity);
}

void UIOtherPlayerInfo::UpdateTeam(int32_t flag) {
    const bool isTeam = CameraFollow::IsFlag(flag, false);
    const char* sprite = isTeam ? "team_info_health" : "enemy_info_health";
    if (m_healthSprite == sprite) return;
    m_healthSprite = sprite;
    nameText->color = isTeam ? teamColor : enemyColor;
    healthView->ChangeHealthImg(AvatarAssetConfig::GetPlayerSprite(sprite));
}

bool UIOtherPlayerInfo::IsAssisted(sim::Frame& frame) const {
    const lockstep::EntityHandle followed = CameraFollow::Followed();
    const auto* fsm = frame.TryGet<sim::CombatFsm>(followed);
    if (!fsm || !IsShooting(fsm->State)) return false;
    const auto* hands = frame.TryGet<sim::WeaponContainer>(followed);
    if (hands && hands->AssistTarget == m_entity) return true;
    return UIAttackControl::Instance && UIAttackControl::Instance->LastAutoAimTarget() == m_entity;
}

void UIOtherPlayerInfo::UpdateStatus(sim::Frame& frame, const sim::CombatFsm& fsm) {
    SetShown(assistNode, IsAssisted(frame));
    if (const RoomData* data = RoomData::GetData(m_entity)) {
        const bool hides = data->InvisibleType == InvisibleType::TeamVisible;
        if (CameraFollow::IsFlag(data->Flag, false))
            ShowEyes(hides && !data->BeFound, hides && data->BeFound);
        else
            ShowEyes(false, data->ViewBlockBeFound || data->InvisibleType == InvisibleType::RangeVisible);
    }
    UpdateScores(frame);
    const auto* hands = frame.TryGet<sim::WeaponContainer>(m_entity);
    const bool isSwitching = fsm.State == CombatState::Switch;
    const bool isReloading = !isSwitching && hands && hands->ReloadTime != 0;
    SetShown(switchNode, isSwitching);
    SetShown(reloadNode, isReloading);
    if (isReloading) ShowReload(hands->ReloadTime, sim::WeaponUtils::Weapon(*hands).ReloadTime);
}

void UIOtherPlayerInfo::UpdateInvisible(const RoomData& data) {
    if (!m_group) m_group = Owner().Get<engine::Group>();
    m_group->alpha = data.IsHidden() ? 0 : 1;
}

// --- In each frame

void UIOtherPlayerInfo::OnLateFrame() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return;
    const lockstep::EntityHandle entity = m_view ? m_view->EntityHandle : lockstep::EntityHandle();
    if (!frame->Exists(entity)) SetShown(node, false);
    if (!node->IsActive()) return HideEmote();
    UpdatePos(m_at, m_height);
    SetShown(aimNode, IIndicator::IsAimTarget(entity));
    CountEmote();
}

} // namespace client
