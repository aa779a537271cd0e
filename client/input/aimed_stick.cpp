#include "client/input/aimed_stick.h"

#include <glm/geometric.hpp>

#include "client/bridge/local_input.h"
#include "client/bridge/vorlan_tools.h"
#include "client/input/ui_input_control.h"
#include "engine/reflect/register.h"
#include "engine/ui/group.h"
#include "engine/ui/image.h"
#include "sim/model/frame.h"

namespace client {
using glm::vec2;

COMPONENT(AimedStick, StickControl, cancelNode, backgroundImg, downHideNode, iconImg, canvasGroup, canvasAlpha)

void AimedStick::OnAwake() {
    Listen();
    joystick->onTouchBegin.Add(
        [this](vec2 at, vec2 axis) {
            if (!IsAvailable()) return;
            Owner().MoveToFront();
            m_targetPos = at;
            PlaceAt(at);
            IsDown = true;
            ShowThumbs(false);
            OnTouch(axis, false);
        },
        this);
    joystick->onTouchMove.Add(
        [this](vec2 thumb, vec2 axis, bool isCancel, bool) {
            if (!IsAvailable()) return;
            if (!joystick->limitDrag) {
                PlaceThumb(thumb);
                ShowThumbs(false);
            }
            OnTouch(axis, isCancel);
        },
        this);
    joystick->onTouchEnd.Add([this](vec2 origin, vec2 axis, bool off) { OnRelease(origin, axis, off, false); }, this);
    joystick->onClick.Add([this](vec2 origin, vec2 axis, bool off) { OnRelease(origin, axis, off, true); }, this);
    joystick->onReset.Add([this](vec2 origin) { OnReset(origin); }, this);
}
void AimedStick::OnEnable() {
    StickControl::OnEnable();
    ShowCancel(false);
    m_targetPos = joystick->originPosition;
    PlaceAt(m_targetPos);
}
void AimedStick::OnDisable() {
    StickControl::OnDisable();
    if (sim::Frame* frame = VorlanTools::GetFrameVerified(); frame && Slot(*frame) >= 0 && !IsTraining(*frame))
        WriteHeld(Slot(*frame), false); // no other code resets it
    IsDown = false;
    m_shownAim = vec2(0);
    Entity = {};
    ShowCancel(false);
}

void AimedStick::OnTouch(vec2 axis, bool isCancel) {
    m_axis = Aimed(axis);
    ShowCancel(true);
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return;
    FindAim(*frame, m_axis);
    m_shownAim = m_coDir;
    UIInputControl::SetIndicatorData(m_forward, m_canUse, isCancel);
}
void AimedStick::OnRelease(vec2 origin, vec2 axis, bool isCancel, bool isTap) {
    if (!IsAvailable()) return;
    m_targetPos = origin;
    ShowAtRest(origin);
    if (!isCancel) Use(axis, isTap);
    IsDown = false;
    m_axis = vec2(0);
}
void AimedStick::OnReset(vec2 origin) {
    ShowAtRest(origin);
    IsDown = false;
    m_axis = vec2(0);
}
void AimedStick::ShowAtRest(vec2 origin) {
    ShowThumbs(true);
    m_shownAim = vec2(0);
    PlaceAt(origin);
    ShowCancel(false);
}

void AimedStick::OnFrame() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return;
    BindDriven(*frame);
    if (IsDown) Glide();
    const int slot = Slot(*frame);
    if (slot < 0 || IsTraining(*frame)) return;
    if (IsDown) {
        if (glm::length(m_axis) < DeadZone) m_shownAim = Axis(); // the indicator shows the automatic target
        const vec2 held = HeldAxis();
        LocalInput::SetAttackAxis(slot, held.x, held.y);
    }
    WriteHeld(slot, IsDown);
}

} // namespace client
