#include "client/input/ui_attack_control.h"

#include <glm/geometric.hpp>

#include "client/bridge/aim_assist.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/local_input.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/net/battle_newbie_data.h"
#include "engine/animation/animation.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/param_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/weapon_config.h"

namespace client {
using glm::vec2;
using sim::CombatState;

COMPONENT(UIAttackControl, WeaponButtons, cancelNode, back2Node, an, singleDownInAim, singleCorrectNum,
          singleCorrectAngle)

static const sim::WeaponData* InHand(sim::Frame& frame, lockstep::EntityHandle entity) { // null: no weapon
    const auto* hands = frame.TryGet<sim::WeaponContainer>(entity);
    if (!hands || sim::WeaponUtils::Weapon(*hands).IsNull()) return nullptr;
    return &sim::WeaponConfig::GetData(sim::WeaponUtils::Weapon(*hands).WeaponId);
}
bool UIAttackControl::IsSingle(sim::Frame& frame) const {
    const sim::WeaponData* data = InHand(frame, Entity);
    return data && data->OptType == sim::WeaponOptType::Single;
}

void UIAttackControl::OnAwake() {
    WeaponButtons::OnAwake();
    Instance = this;
    Listen();
    joystick->onTouchBegin.Add([this](vec2 at, vec2 axis) { OnTouchBegin(at, axis); }, this);
    joystick->onTouchMove.Add([this](vec2 thumb, vec2 axis, bool off, bool) { OnTouchMove(thumb, axis, off); }, this);
    joystick->onTouchEnd.Add([this](vec2 origin, vec2, bool off) { OnTouchEnd(origin, off); }, this);
    joystick->onClick.Add([this](vec2 origin, vec2 axis, bool off) { OnClickJoystick(origin, axis, off); }, this);
    joystick->onReset.Add([this](vec2 origin) { OnReset(origin); }, this);
}
void UIAttackControl::OnDestroy() {
    WeaponButtons::OnDestroy();
    if (Instance == this) Instance = nullptr;
}

void UIAttackControl::ClearInput() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const int slot = frame ? Slot(*frame) : -1;
    if (slot < 0) return;
    LocalInput::SetAttackAxis(slot, 0, 0);
    LocalInput::SetAttackIsDown(slot, false);
    LocalInput::SetInputType(slot, sim::InputType::Invalid);
    LocalInput::SetInputSingle(slot, 0, 0);
}
void UIAttackControl::OnEnable() {
    StickControl::OnEnable();
    ShowCancel(false);
    m_targetPos = joystick->originPosition;
    PlaceAt(m_targetPos);
    m_isDown = false;
    m_slipGuard.Clear();
    ClearInput();
}
void UIAttackControl::OnDisable() {
    StickControl::OnDisable();
    ClearInput();
    m_isDown = m_isTap = false;
    Entity = {};
    ShowCancel(false);
}

// --- The stick

void UIAttackControl::OnTouchBegin(vec2 at, vec2 axis) {
    Owner().MoveToFront();
    m_targetPos = at;
    PlaceAt(at);
    m_isDown = true;
    IsCancel = false;
    m_joystickAxis = Normalized(axis);
    m_dragAssist.Begin(at);
    m_writtenTick = -1;
    m_isTap = false;
    ShowCancel(true);
    m_slipGuard.Clear();
}

void UIAttackControl::OnTouchMove(vec2 thumb, vec2 axis, bool isCancel) {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || !frame->Has<sim::CombatFsm>(Entity) || !IsAlive(*frame)) return;
    axis = m_dragAssist.Turn(*frame, Entity, InHand(*frame, Entity), *joystick, axis);
    if (!joystick->limitDrag) PlaceThumb(thumb);
    m_joystickAxis = Normalized(axis);
    if (IsSingle(*frame)) m_joystickAxis = m_slipGuard.Intended(m_joystickAxis, singleCorrectNum, singleCorrectAngle);
    IsCancel = isCancel;
    if (!joystick->limitDrag) ShowCancel(true);
}

void UIAttackControl::Lift(vec2 origin, bool isCancel) {
    // A tap may be shorter than a tick: the press lasts until one tick has read it.
    if (sim::Frame* frame = VorlanTools::GetFrameVerified();
        frame && frame->Exists(Entity) && !isCancel && !IsSingle(*frame)) {
        if (m_writtenTick < 0) WriteInput(*frame);
        m_isTap = true;
    }
    Owner().MoveToBack();
    m_targetPos = origin;
    PlaceAt(origin);
    ShowCancel(false);
    IsCancel = isCancel;
    if (an && !(switchBtn && switchBtn->IsActive())) an->Play();
}
void UIAttackControl::OnTouchEnd(vec2 origin, bool isCancel) {
    m_dragAssist.End();
    Lift(origin, isCancel);
    if (sim::Frame* frame = VorlanTools::GetFrameVerified(); frame && !isCancel) SingleAttack(*frame);
    m_isDown = false;
    m_joystickAxis = vec2(0);
}
void UIAttackControl::OnClickJoystick(vec2 origin, vec2 axis, bool isCancel) {
    Lift(origin, isCancel);
    if (sim::Frame* frame = VorlanTools::GetFrameVerified(); frame && !isCancel) {
        m_joystickAxis = Normalized(axis);
        SingleAttack(*frame);
    }
    m_isDown = false;
    m_joystickAxis = vec2(0);
}
void UIAttackControl::OnReset(vec2 origin) {
    m_targetPos = origin;
    PlaceAt(origin);
    ShowCancel(false);
    m_isDown = false;
    IsCancel = true;
    m_joystickAxis = vec2(0);
}

void UIAttackControl::ShowCancel(bool isOn) {
    const bool isByThumb = !joystick->IsHeldFromAfar();
    SetShown(back2Node, isOn && isByThumb);
    // Weapons that fire while held can't be cancelled.
    sim::Frame* frame = isOn ? VorlanTools::GetFrameVerified() : nullptr;
    const sim::WeaponData* data = frame ? InHand(*frame, CameraFollow::Self()) : nullptr;
    const bool canCancel = data && data->OptType != sim::WeaponOptType::Continuation;
    SetShown(cancelNode, canCancel && isByThumb);
    joystick->canCancel = canCancel;
    joystick->limitDrag = false;
}

void UIAttackControl::SingleAttack(sim::Frame& frame) {
    if (!frame.Exists(Entity) || !IsSingle(frame)) return;
    lockstep::FixedVector2 direction = GetAxis();
    if (!sim::InputSystem::IsGiven(direction)) direction = ToSim(Normalized(AimAssist::GetNearestInCamera(true, 0)));
    if (IsTraining(frame)) {
        LocalInput::SetInputType(Slot(frame), sim::InputType::Attack);
        LocalInput::SetInputSingle(Slot(frame), ToScene(direction).x, ToScene(direction).y);
    } else
        LocalCommand::SendAttackCommand(direction);
}

lockstep::FixedVector2 UIAttackControl::GetAxis() const {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    return frame && joystick && joystick->IsDown() && IsAlive(*frame) ? ToSim(m_joystickAxis)
                                                                      : lockstep::FixedVector2();
}
static bool AimRests() {
    return UIAttackControl::Instance && !sim::InputSystem::IsGiven(UIAttackControl::Instance->GetAxis());
}
[[maybe_unused]] static const bool s_aimRests = [] {
    CameraFollow::AimRests = &AimRests;
    return true;
}();
vec2 UIAttackControl::IndicatorDirection() const {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    return frame && m_isDown && IsAlive(*frame) ? m_joystickAxis : vec2(0);
}
bool UIAttackControl::IsPenetrateWall() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const lockstep::EntityHandle own = CameraFollow::Self();
    if (!frame || !frame->Exists(own)) return false;
    const sim::WeaponData* data = InHand(*frame, own);
    return (data && data->IsPenetrateWall) || sim::ParamUtils::GetWallPenetrateBullet(*frame, own) > 0;
}

// Held without a drag, the weapon fires at the nearest enemy on the screen.
vec2 UIAttackControl::CorrectAxis(sim::Frame& frame) const {
    if (!joystick->IsDown()) return vec2(0);
    const vec2 axis = ToScene(GetAxis());
    if (glm::length(axis) > DeadZone) return axis;
    const auto* fsm = frame.TryGet<sim::CombatFsm>(Entity);
    if (fsm && (fsm->State == CombatState::Reload || fsm->State == CombatState::Switch)) return axis;
    if (const vec2 nearest = AimAssist::GetNearestInCamera(true, 0); nearest != vec2(0)) return nearest;
    if (!IsSingle(frame)) return LocalInput::GetMoveAxis(Slot(frame));
    return singleDownInAim ? ToScene(sim::TransformUtils::Forward(frame, Entity)) : axis;
}

// --- Each frame

void UIAttackControl::OnFrame() {
    if (joystick && joystick->Owner().IsActive() != BattleNewbieData::IsShowAttack())
        joystick->Owner().SetActive(BattleNewbieData::IsShowAttack());
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return;
    BindDriven(*frame);
    UpdateButtons(*frame);
    if (m_isDown) Glide();
    WriteInput(*frame);
}

void UIAttackControl::WriteInput(sim::Frame& frame) {
    const int slot = Slot(frame);
    if (slot < 0 || IsTraining(frame)) return;
    if (m_isTap && LocalInput::InputFrame != m_writtenTick) m_isTap = false;
    if (m_isDown) {
        const vec2 aim = CorrectAxis(frame);
        LocalInput::SetAttackAxis(slot, aim.x, aim.y);
        if (m_writtenTick < 0) m_writtenTick = LocalInput::InputFrame;
    }
    LocalInput::SetAttackIsDown(slot, m_isDown || m_isTap);
}

} // namespace client
