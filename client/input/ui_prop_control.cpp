#include "client/input/ui_prop_control.h"

#include <glm/geometric.hpp>

#include "client/bridge/aim_assist.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/local_input.h"
#include "client/bridge/numbers.h"
#include "client/bridge/own_hero.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/tables/prop_asset_config.h"
#include "client/widgets/image_effect.h"
#include "engine/reflect/register.h"
#include "engine/ui/group.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/condition_config.h"
#include "sim/tables/tactical_prop_config.h"

namespace client {
using glm::vec2;
using sim::CombatState;

COMPONENT(UIPropControl, AimedStick, valNode, defaultIconImg, progressImg, numText, an)

const sim::TacticalPropData& UIPropControl::Data() const { return sim::TacticalPropConfig::GetData(propId); }
// The hero's own throwing distance, which equipment may extend.
float UIPropControl::Reach() const {
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    const auto* bag = frame ? frame->TryGet<sim::Knapsack>(Entity) : nullptr;
    return bag && propId > 0 ? ToFloat(bag->ThrowDistance) : 0;
}
vec2 UIPropControl::Aimed(vec2 axis) const { return Data().Directional ? Normalized(axis) : axis; }

void UIPropControl::OnAwake() {
    Instance = this;
    AimedStick::OnAwake();
    lockstep::SimEventDispatcher::Subscribe<sim::EventPropChange>(this, [this](sim::EventPropChange& e) {
        if (e.Entity == CameraFollow::Followed() && e.Type == sim::PropType::TacVolume && e.Val > 0 && an &&
            !an->IsEnabled())
            an->SetEnabled(true);
    });
}
void UIPropControl::OnDestroy() {
    AimedStick::OnDestroy();
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    if (Instance == this) Instance = nullptr;
}
void UIPropControl::OnEnable() {
    AimedStick::OnEnable();
    m_coDir = vec2(0);
}

// --- The stick

vec2 UIPropControl::CheckCondition(sim::Frame& frame, lockstep::EntityHandle entity, vec2 aim) {
    const auto* bag = frame.TryGet<sim::Knapsack>(entity);
    if (!bag) return aim;
    const sim::AimResult result = CheckAim(frame, entity, Data().ConditionId, aim, bag->ThrowDistance, Data().IsThrow);
    m_canUse = result.CanUse;
    m_forward = result.Forward;
    m_coDir = ToScene(result.CoDir);
    return ToScene(result.Direction);
}

void UIPropControl::FindAim(sim::Frame& frame, vec2 aim) {
    m_axis = Aimed(CheckCondition(frame, CameraFollow::Self(), aim));
}
void UIPropControl::Use(vec2 axis, bool) {
    m_axis = Aimed(axis);
    ThrowingProp();
}
void UIPropControl::WriteHeld(int slot, bool isHeld) const { LocalInput::SetPropIsDown(slot, isHeld); }

void UIPropControl::ShowCancel(bool isOn) {
    SetShown(downHideNode, !isOn);
    joystick->limitDrag = false;
    sim::Frame* frame = isOn ? VorlanTools::GetFrameVerified() : nullptr;
    const lockstep::EntityHandle own = CameraFollow::Self();
    const auto* bag = frame ? frame->TryGet<sim::Knapsack>(own) : nullptr;
    const bool isThrown = bag && bag->ThrowDistance != 0;
    joystick->limitDrag = bag && !isThrown; // works as a plain button
    const bool isByThumb = !joystick->IsHeldFromAfar();
    SetShown(cancelNode, bag && isByThumb);
    SetShown(backgroundImg, isThrown && isByThumb);
}

vec2 UIPropControl::Axis() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!IsDown || propId < 1 || !frame || !IsAlive(*frame)) return vec2(0);
    vec2 aim = m_axis;
    if (glm::length(aim) < DeadZone && (AimAssist::AutoAim() || Data().IsAuxiliary))
        aim = AimAssist::GetNearestInCamera(false, Reach());
    return glm::length(aim) < DeadZone ? m_axis : CheckCondition(*frame, Entity, aim);
}

void UIPropControl::ThrowingProp() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (propId == 0 || !frame || !frame->Exists(Entity)) return;
    const vec2 axis = Axis();
    if (IsTraining(*frame)) {
        LocalInput::SetInputType(Slot(*frame), sim::InputType::Prop);
        LocalInput::SetInputSingle(Slot(*frame), axis.x, axis.y);
    } else
        LocalCommand::SendTacCommand(ToSim(axis));
}

// --- Display

void UIPropControl::OnUpdateView(sim::Frame&) {
    sim::Frame* frame = OwnHero::FrameOfButtons();
    const lockstep::EntityHandle entity = CameraFollow::Followed();
    if (!frame || !frame->Exists(entity)) return;
    UpdateProp(*frame, entity);
    // While the character moves, the target of the same aim changes, so it is updated in every frame.
    const int slot = CameraFollow::GetEntityInput(false);
    if (slot >= 0) joystick->openUpdateDrag = glm::length(LocalInput::GetMoveAxis(slot)) > 0;
}

bool UIPropControl::UpdateCooldown(sim::Frame& frame, lockstep::EntityHandle entity, int need) {
    const auto& bag = frame.Get<sim::Knapsack>(entity);
    const auto* use = frame.TryGet<sim::AvatarTacticalProp>(entity);
    float cover = 0;
    if (bag.TacVal < need) {
        IsDown = false;
        cover = 1;
    } else if (use && !use->InCoolDown)
        cover = 1;
    else if (const int since = use ? frame.Number() - use->LastUseTick : 0;
             use && bag.CoolDown >= 1 && use->LastUseTick != 0 && since < bag.CoolDown)
        cover = 1 - float(since) / float(bag.CoolDown);
    SetShown(progressImg, cover > 0);
    if (progressImg) progressImg->fillAmount = cover;
    return cover <= 0;
}

void UIPropControl::UpdateProp(sim::Frame& frame, lockstep::EntityHandle entity) {
    const auto* bag = frame.TryGet<sim::Knapsack>(entity);
    if (!bag) return;
    propId = bag->TacId;
    // From the verified frame: a wrongly predicted death would hide the stick while it is held.
    const auto* fsm = VorlanTools::GetFrameVerified()->TryGet<sim::CombatFsm>(entity);
    const bool isShown = frame.GameStatus() == sim::GameStatus::Gaming && fsm && fsm->State != CombatState::Death;
    if (joystick->Owner().IsActive() != isShown) joystick->Owner().SetActive(isShown);
    if (!isShown) {
        SetShown(iconImg, false);
        SetShown(defaultIconImg, false);
        SetShown(backgroundImg, false);
        return;
    }
    SetShown(iconImg, propId != 0);
    SetShown(defaultIconImg, propId == 0);
    int need = 1;
    bool isUsable = false;
    if (propId != 0) {
        if (m_lastPropId != propId) {
            m_lastPropId = propId;
            if (iconImg) iconImg->sprite = PropAssetConfig::GetAssetPropData(propId).equipmentIconSprite.Path;
        }
        need = bag->NoCostTacVal ? 0 : Data().UseVal;
        isUsable = UpdateCooldown(frame, entity, need);
    } else {
        IsDown = false;
        SetShown(backgroundImg, false);
        SetShown(progressImg, false);
    }
    if (m_curPropCount != bag->TacVal) {
        m_curPropCount = bag->TacVal;
        if (numText) numText->text = std::to_string(m_curPropCount);
    }
    isUsable = isUsable && CameraFollow::IsFollowSelf();
    if (joystick->IsEnabled() != isUsable) joystick->SetEnabled(isUsable);
    const RoomData* data = RoomData::GetData(entity);
    const bool isAiming = data && IsShooting(data->State);
    const bool isEmpty = propId == 0 || bag->TacVal < need;
    SetAlpha(canvasGroup, isEmpty || isAiming ? canvasAlpha : 1);
    SetShown(valNode, !isEmpty);
}

} // namespace client
