#include "client/input/joystick.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "client/framework/time_utils.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"

namespace client {
using glm::vec2;

COMPONENT(Joystick, engine::Component, limitDrag, originPosition, movableRadius, moveThreshold, canCancel, cancelPoint,
          cancelRadius, openDragOut, onlyOneTouch, openUpdateDrag, shieldDrag, goesOn)

bool Joystick::Accept(int pointer) {
    if (m_lastPointId != engine::Pointer::None && onlyOneTouch) return pointer == m_lastPointId;
    m_lastPointId = pointer;
    return true;
}

bool Joystick::IsCancel() const { return canCancel && glm::distance(lastPosition, cancelPoint) < cancelRadius; }

void Joystick::UpdateAxis() {
    m_axis = vec2(0);
    if ((!m_isDown && IsCancel()) || maxDistance < moveThreshold) return;
    m_axis = (lastPosition - downPos) / movableRadius;
    if (const float length = glm::length(m_axis); length > 1) m_axis /= length;
}

void Joystick::Press(int pointer, vec2 at) {
    // A new press replaces a resting finger, except on sticks that react to one.
    if (goesOn && !openUpdateDrag && m_isDown && maxDistance < moveThreshold) Cancel();
    if (m_isDown || !Accept(pointer)) return;
    shieldDrag = false;
    maxDistance = 0;
    downPos = lastPosition = currStartPos = at;
    lastDragTime = TimeUtils::PassedTime();
    UpdateAxis();
    m_isDown = true;
    onTouchBegin.Raise(at, m_axis);
}

void Joystick::DragTo(int pointer, vec2 at) {
    if (!m_isDown || shieldDrag || !Accept(pointer)) return;
    lastDragTime = TimeUtils::PassedTime();
    maxDistance = std::max(maxDistance, glm::distance(currStartPos, at));
    if (maxDistance < moveThreshold) return;
    if (const float distance = glm::distance(downPos, at); openDragOut && distance > movableRadius) {
        downPos = at - (at - downPos) / distance * movableRadius;
        onUpdateDownPos.Raise(downPos);
    }
    Move(at, true);
}

void Joystick::Move(vec2 to, bool isFromDrag) {
    lastPosition = to;
    if (!limitDrag) m_isDrag = true;
    vec2 offset = to - downPos;
    if (const float length = glm::length(offset); length > movableRadius) offset *= movableRadius / length;
    UpdateAxis();
    onTouchMove.Raise(downPos + offset, m_axis, IsCancel(), isFromDrag);
}

void Joystick::OnFrame() {
    if (openUpdateDrag && lastDragTime != 0 && m_isDown) Move(lastPosition, false);
}

void Joystick::Release(int pointer) {
    if (!m_isDown || !Accept(pointer)) return;
    lastDragTime = 0;
    maxDistance = std::max(maxDistance, glm::distance(downPos, lastPosition));
    UpdateAxis();
    (m_isDrag ? onTouchEnd : onClick).Raise(originPosition, m_axis, IsCancel());
    Cancel();
}

void Joystick::Cancel() {
    m_isDown = m_isDrag = shieldDrag = false;
    lastDragTime = 0;
    m_lastPointId = engine::Pointer::None;
    m_axis = vec2(0);
    onReset.Raise(originPosition);
}

void Joystick::OnDrag(engine::Pointer& pointer) {
    if (goesOn && !m_isDown) { // another finger had taken the stick, and was lifted
        engine::Pointer pressed = pointer;
        pressed.Position = pointer.PressPosition;
        Press(pointer.Id, pressed.In(Owner()));
    }
    DragTo(pointer.Id, pointer.In(Owner()));
}

// A press that is interrupted, by a phone call or because the window loses the focus, must not fire.
void Joystick::OnPointerCancel(engine::Pointer& pointer) {
    if (m_isDown && pointer.Id == m_lastPointId) Cancel();
}

} // namespace client
