#include "client/input/ui_equipment_control.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/own_hero.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/input/stick_control.h"
#include "client/net/battle_newbie_data.h"
#include "common/format.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "engine/ui/canvas.h"
#include "engine/ui/group.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text.h"
#include "lockstep/session/dispatcher.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/param_utils.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"

namespace client {
using lockstep::EntityHandle;
using sim::CombatState;

COMPONENT(UIEquipmentControl, SimViewCallbacks, weaponCanvas, upgradeTime, weapon0, weapon1, weapon2, weapon1GaNode,
          weapon2GaNode, bulletBagNode, outPeculiarBtnNode, bulletBagText, bulletBagChangeText, bulletBagChangeColor1,
          bulletBagChangeColor2, canvasGroups, canvasAlpha, OnClickOutPeculiarBtn)

static WeaponItemView* SlotOf(const Ref<Object>& object) { return object ? object->Get<WeaponItemView>() : nullptr; }

void UIEquipmentControl::OnAwake() {
    Instance = this;
    using lockstep::SimEventDispatcher::Subscribe;
    Subscribe<sim::EventPropChange>(&m_tempTime, [this](sim::EventPropChange& e) {
        if (e.Entity == CameraFollow::Followed() && e.Type == sim::PropType::BulletBag) ShowBulletBagChange(e.Val);
    });
    Subscribe<sim::EventSwitchWeapon>(&m_tempTime, [this](sim::EventSwitchWeapon& e) {
        sim::Frame* frame = VorlanTools::GetFrameVerified();
        if (!frame || e.Entity != CameraFollow::Followed() || !frame->Exists(e.Entity)) return;
        const auto* hands = frame->TryGet<sim::WeaponContainer>(e.Entity);
        if (!hands) return;
        const Ref<Object>& drawn = hands->CurIndex == 0 ? weapon0 : hands->CurIndex == 1 ? weapon1 : weapon2;
        if (WeaponItemView* slot = SlotOf(drawn)) slot->PlaySwitchAn();
    });
}
void UIEquipmentControl::OnEnable() {
    SimViewCallbacks::OnEnable();
    SetWeaponLayer(false);
    // Otherwise all slots would be empty at first.
    if (sim::Frame* frame = VorlanTools::GetFrameVerified()) OnUpdateView(*frame);
}
void UIEquipmentControl::OnDestroy() {
    lockstep::SimEventDispatcher::UnsubscribeAll(&m_tempTime);
    if (Instance == this) Instance = nullptr;
}

void UIEquipmentControl::SetWeaponLayer(bool isShown) {
    engine::Canvas* canvas = Instance ? Instance->weaponCanvas.Get() : nullptr;
    if (!canvas) return;
    canvas->overrideSorting = isShown;
    canvas->sortingOrder = isShown ? 100 : 0;
}

void UIEquipmentControl::ShowBulletBagChange(int change) {
    m_tempTime = change == 0 ? 0 : 0.5f;
    if (!bulletBagChangeText) return;
    if (bulletBagChangeText->Owner().IsActive() != (change != 0)) bulletBagChangeText->Owner().SetActive(change != 0);
    if (change == 0) return;
    bulletBagChangeText->color = change >= 1 ? bulletBagChangeColor1 : bulletBagChangeColor2;
    bulletBagChangeText->text = common::Format("{0}{1}", change > 0 ? "+" : "", change);
}
void UIEquipmentControl::OnLateFrame() {
    if (m_tempTime > 0 && (m_tempTime -= engine::Time::Delta()) <= 0) ShowBulletBagChange(0);
}

// Marks the weapon in hand. It comes from the prediction, so that the mark follows a tap at once. If the switch command
// was late at the server, the mark of the prediction stays while the character is still switching to that weapon.
void UIEquipmentControl::MarkInHand(sim::Frame& verified, EntityHandle entity) {
    sim::Frame& frame = OwnHero::FrameOfHands(verified, entity);
    const auto* hands = frame.TryGet<sim::WeaponContainer>(entity);
    const auto* fsm = frame.TryGet<sim::CombatFsm>(entity);
    if (!hands) return;
    const bool isDrawing = fsm && fsm->State == CombatState::Switch && hands->IsOut && hands->SwitchIndex == m_inHand;
    if (!isDrawing) m_inHand = hands->CurIndex;
    // The slot of a weapon that is picked up only in the prediction is still empty, and can't show the mark.
    if (sim::WeaponUtils::Weapon(verified, entity, m_inHand).IsNull())
        m_inHand = verified.Get<sim::WeaponContainer>(entity).CurIndex;
}

void UIEquipmentControl::OnUpdateView(sim::Frame& frame) {
    const EntityHandle entity = CameraFollow::Followed();
    if (!frame.Exists(entity)) return;
    const auto* hands = frame.TryGet<sim::WeaponContainer>(entity);
    if (!hands) return;
    // The bullets don't come from the prediction, which continues to fire a held gun.
    MarkInHand(frame, entity);
    const auto* extra = frame.TryGet<sim::ExtraWeaponContainer>(entity);
    const bool isBorrowed = extra && extra->IsExtra; // a temporary weapon, which can't be put away
    SetShown(weapon0, hands->Default.ConsumeBulletNum >= 1 && !isBorrowed && BattleNewbieData::IsShowWeapon());
    if (WeaponItemView* slot = SlotOf(weapon0)) slot->UpdateItem(frame, entity, 0, m_inHand);
    if (WeaponItemView* slot = SlotOf(weapon1)) slot->UpdateItem(frame, entity, 1, m_inHand);
    if (WeaponItemView* slot = SlotOf(weapon2)) slot->UpdateItem(frame, entity, 2, m_inHand);
    SetShown(bulletBagNode, BattleNewbieData::IsShowWeapon());
    const auto* bag = frame.TryGet<sim::Knapsack>(entity);
    if (const int amount = bag ? bag->BulletBagVal : 0; amount != m_bulletBagNum) {
        m_bulletBagNum = amount;
        if (bulletBagText)
            bulletBagText->text = common::Format("<color={0}>{1}", amount > 0 ? C1CC87B : CF33C0B, amount);
    }
    if (extra) {
        const bool isFirst = (!isBorrowed || hands->CurIndex == 1) && BattleNewbieData::IsShowWeapon();
        const bool isSecond = (!isBorrowed || hands->CurIndex == 2) && BattleNewbieData::IsShowWeapon();
        SetShown(weapon1GaNode, isFirst);
        SetShown(weapon2GaNode, isSecond);
        const float apart = isFirst && isSecond ? 80 : 0;
        if (weapon1GaNode) engine::SetLocalPosition(*weapon1GaNode, {-apart, 0});
        if (weapon2GaNode) engine::SetLocalPosition(*weapon2GaNode, {apart, 0});
    }
    const RoomData* data = RoomData::GetData(entity);
    const bool isBusy = data && IsFighting(data->State);
    if (isBusy != m_isTm) {
        m_isTm = isBusy;
        for (const Ref<engine::Group>& group : canvasGroups) SetAlpha(group, isBusy ? canvasAlpha : 1);
    }
    SetShown(outPeculiarBtnNode, CameraFollow::IsSelf(entity) && sim::ParamUtils::GetPeculiarState(frame, entity));
}

void UIEquipmentControl::OnClickOutPeculiarBtn() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const EntityHandle own = CameraFollow::Self();
    const auto* params = frame ? frame->TryGet<sim::ParamContainer>(own) : nullptr;
    if (!params) return;
    const int key = params->PeculiarEventKey;
    LocalCommand::SendGameEventCommand(key == -1 ? "OutPeculiarState" : sim::SdGraphConfig::GetVarKey(key), false);
}

} // namespace client
