#include "client/input/ui_move_control.h"

#include "client/bridge/battle_state.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/local_input.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "engine/animation/animation.h"
#include "engine/app/input.h"
#include "engine/reflect/register.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/ai_agent.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"

namespace client {
using glm::vec2;

COMPONENT(UIMoveControl, StickControl, back2Node, an)

void UIMoveControl::OnAwake() {
    Instance = this;
    joystick = Owner().Get<Joystick>();
    Listen();
    joystick->onTouchBegin.Add(
        [this](vec2 at, vec2 axis) {
            Owner().MoveToFront();
            m_targetPos = at;
            PlaceAt(at);
            Hold(true, axis);
        },
        this);
    joystick->onTouchMove.Add(
        [this](vec2 thumb, vec2 axis, bool, bool) {
            if (!joystick->limitDrag) PlaceThumb(thumb);
            Hold(true, axis);
        },
        this);
    joystick->onTouchEnd.Add([this](vec2 origin, vec2, bool) { End(origin); }, this);
    joystick->onClick.Add([this](vec2 origin, vec2, bool) { End(origin); }, this);
    // A press that the system cancels raises only this event.
    joystick->onReset.Add(
        [this](vec2 origin) {
            m_targetPos = origin;
            PlaceAt(origin);
            Hold(false, vec2(0));
        },
        this);
}
void UIMoveControl::OnDestroy() {
    StickControl::OnDestroy();
    if (Instance == this) Instance = nullptr;
}

void UIMoveControl::Hold(bool isDown, vec2 axis) {
    m_isDown = isDown;
    m_axis = axis;
    SetShown(back2Node, !isDown);
}
void UIMoveControl::End(vec2 origin) {
    Owner().MoveToBack();
    m_targetPos = origin;
    PlaceAt(origin);
    Hold(false, vec2(0));
    if (an) an->Play();
}

void UIMoveControl::OnEnable() {
    StickControl::OnEnable();
    m_targetPos = joystick->originPosition;
    PlaceAt(m_targetPos);
    Hold(false, vec2(0));
}
void UIMoveControl::OnDisable() {
    StickControl::OnDisable();
    // The direction isn't written any more: without this the character would keep running.
    if (sim::Frame* frame = VorlanTools::GetFrameVerified(); frame && Slot(*frame) >= 0 && !IsTraining(*frame))
        LocalInput::SetMoveAxis(Slot(*frame), 0, 0);
    Entity = {};
    Hold(false, vec2(0));
}

vec2 UIMoveControl::Axis() const {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!m_isDown || !frame || frame->GameStatus() == sim::GameStatus::End || !CameraFollow::IsFollowSelf())
        return vec2(0);
    const auto* fsm = frame->TryGet<sim::CombatFsm>(CameraFollow::Self());
    return fsm && fsm->State != sim::CombatState::Death ? Normalized(m_axis) : vec2(0);
}

vec2 UIMoveControl::TestMoveAxis() {
    if (const vec2 axis = Instance ? Instance->Axis() : vec2(0); axis != vec2(0)) return axis;
    using engine::Key, engine::Input::IsHeld;
    const bool w = IsHeld(Key::W), a = IsHeld(Key::A), s = IsHeld(Key::S), d = IsHeld(Key::D);
    constexpr float Slope = 0.70710677f;
    if (a && w) return {-Slope, Slope};
    if (d && w) return {Slope, Slope};
    if (a && s) return {-Slope, -Slope};
    if (d && s) return {Slope, -Slope};
    return w ? vec2(0, 1) : s ? vec2(0, -1) : a ? vec2(-1, 0) : d ? vec2(1, 0) : vec2(0);
}

bool UIMoveControl::IsPushed() {
    constexpr float Roll = 16; // units
    const bool isStick = Instance && Instance->IsDown();
    return TestMoveAxis() != vec2(0) && (!isStick || Instance->joystick->maxDistance > Roll);
}

// Whether the character must stand still, as something covers it: the introduction of a challenge, or before the fight
// the start map or the line-up. Players who move unseen could start next to an enemy.
static bool IsBlind(sim::Frame& frame) {
    using namespace sim::FrameExtensions;
    if (BattleState::IsIntroduced) return true;
    return InBanInteracting(frame) ? BattleState::IsCovered : BeforeFight(frame);
}

void UIMoveControl::OnFrame() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (frame) BindDriven(*frame);
    if (m_isDown) Glide();
    if (!frame || Slot(*frame) < 0 || !frame->Has<sim::AIAgent>(Entity) || IsTraining(*frame)) return;
    const vec2 axis = IsBlind(*frame) ? vec2(0) : Entity == CameraFollow::Self() ? TestMoveAxis() : Normalized(m_axis);
    LocalInput::SetMoveAxis(Slot(*frame), axis.x, axis.y);
}

} // namespace client
