#include "client/input/weapon_buttons.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/local_input.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/time_utils.h"
#include "client/net/battle_newbie_data.h"
#include "client/tables/prop_asset_config.h"
#include "engine/reflect/register.h"
#include "engine/ui/button.h"
#include "engine/ui/group.h"
#include "engine/ui/image.h"
#include "lockstep/session/dispatcher.h"
#include "sim/combat/weapon_utils.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/weapon_config.h"

namespace client {
using sim::CombatState;

COMPONENT(WeaponButtons, StickControl, reloadBtn, tipReloadNode, textTipReloadNode, reloadBlackImg, switchBtn,
          switchWeaponImg, canvasGroup, switchCanvasGroups, canvasAlpha, switchTime, OnClickReloadBullet,
          OnSwitchWeapon)

void WeaponButtons::OnAwake() {
    lockstep::SimEventDispatcher::Subscribe<sim::EventCombatFsmChange>(this, [this](sim::EventCombatFsmChange& e) {
        sim::Frame* frame = VorlanTools::GetFrameVerified();
        if (frame && CameraFollow::IsSelf(e.Entity) && e.State != CombatState::Switch &&
            e.PreviousState == CombatState::Switch)
            UpdateSwitchIcon(*frame, e.Entity);
    });
}
void WeaponButtons::OnDestroy() {
    StickControl::OnDestroy();
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
}

// --- Display

void WeaponButtons::UpdateButtons(sim::Frame& frame) {
    const RoomData* data = frame.Exists(Entity) ? RoomData::GetData(Entity) : nullptr;
    Dim(data && IsFighting(data->State));
    const auto* hands = frame.TryGet<sim::WeaponContainer>(Entity);
    if (!hands) {
        m_switchWeaponId = 0;
        return;
    }
    CheckWeapon(frame, *hands);
    UpdateReload(data && IsShooting(data->State));
    SetShown(switchBtn, m_canSwitch);
    if (m_canSwitch) UpdateSwitchIcon(frame, Entity);
}

void WeaponButtons::Dim(bool isDimmed) {
    if (std::exchange(m_isDimmed, isDimmed) == isDimmed) return;
    for (const Ref<engine::Group>& group : switchCanvasGroups) SetAlpha(group, isDimmed ? canvasAlpha : 1);
}

void WeaponButtons::CheckWeapon(sim::Frame& frame, const sim::WeaponContainer& hands) {
    const auto* extra = frame.TryGet<sim::ExtraWeaponContainer>(Entity);
    const bool isBorrowed = extra && extra->IsExtra; // a temporary weapon, which can't be reloaded or put away
    const auto* bag = frame.TryGet<sim::Knapsack>(Entity);
    const sim::WeaponInst& gun = sim::WeaponUtils::Weapon(hands);
    const bool hasSpare = (bag ? bag->BulletBagVal : 0) >= sim::WeaponConfig::GetData(gun.WeaponId).ConsumeBulletBag;
    m_hasClip = !isBorrowed && gun.ConsumeBulletNum >= 1;
    m_canReload = m_hasClip && gun.BulletNum < gun.ClipSize && hasSpare;
    m_canSwitch = !isBorrowed && sim::WeaponUtils::WeaponCount(frame, Entity) > 2 && BattleNewbieData::IsShowSwitch();
}

void WeaponButtons::UpdateReload(bool isAiming) {
    if (reloadBtn) {
        SetShown(&reloadBtn->Owner(), m_hasClip && BattleNewbieData::IsShowReload());
        reloadBtn->interactable = m_canReload;
    }
    const bool needsTip = m_canReload && IsShortOfBullets;
    SetShown(tipReloadNode, needsTip);
    if (needsTip) SetShown(textTipReloadNode, CameraFollow::OpenNewbieTip());
    SetShown(reloadBlackImg, !m_canReload);
    SetAlpha(canvasGroup, m_canReload && !isAiming ? 1 : 0.3f);
}

void WeaponButtons::UpdateSwitchIcon(sim::Frame& frame, lockstep::EntityHandle entity) {
    const auto* hands = frame.TryGet<sim::WeaponContainer>(entity);
    if (!hands) return;
    const int next = sim::WeaponUtils::GetSwitchIndex(frame, entity, -1);
    const int slot = next == hands->CurIndex ? 0 : next; // switching to the weapon in hand puts it away
    const int id = sim::WeaponUtils::Weapon(*hands, slot).WeaponId;
    if (id == m_switchWeaponId) return;
    m_switchWeaponId = id;
    if (id != 0 && switchWeaponImg)
        switchWeaponImg->sprite = PropAssetConfig::GetAssetPropData(id).equipmentIconSprite.Path;
}

// --- Actions

void WeaponButtons::OnClickReloadBullet() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!m_canReload || !frame || !IsAlive(*frame)) return;
    if (IsTraining(*frame))
        LocalInput::SetReload(Slot(*frame), true);
    else
        LocalCommand::SendReloadCommand();
}

void WeaponButtons::OnSwitchWeapon() {
    sim::Frame* frame = m_canSwitch ? VorlanTools::GetFrameVerified() : nullptr;
    const RoomData* data = frame && frame->Exists(Entity) ? RoomData::GetData(Entity) : nullptr;
    if (!data || data->State == CombatState::Switch) return;
    const int64_t now = TimeUtils::PassedTime();
    if (switchTime * 1000 > float(now - m_lastSwitchTime)) return;
    m_lastSwitchTime = now;
    const int slot = sim::WeaponUtils::GetSwitchIndex(*frame, Entity, -1);
    if (IsTraining(*frame))
        LocalInput::SetSwitch(Slot(*frame), slot);
    else
        LocalCommand::SendSwitchCommand(slot);
}

} // namespace client
