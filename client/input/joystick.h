#pragma once
#include <cstdint>

#include "common/event.h"
#include "engine/ui/pointer.h"

// An on-screen joystick, which turns touches on its rectangle into a direction. It doesn't depend on the battle:
// controls listen to its events and decide what a press, a drag or a release does. Positions are in UI units, relative
// to its pivot.
namespace client {

class Joystick : public engine::Component, public engine::Pressable, public engine::Draggable {
  public:
    using vec2 = glm::vec2;

    // Set by the template.
    bool limitDrag = false;  // a plain button: every release is a click
    vec2 originPosition{0};  // resting position of the thumb
    float movableRadius = 2; // distance that the thumb can move
    float moveThreshold = 1; // distance below which the axis is zero
    bool canCancel = true;   // a release within cancelRadius around cancelPoint cancels the action
    vec2 cancelPoint{0};
    float cancelRadius = 30;
    bool openDragOut = false; // the centre follows a finger that leaves the radius
    bool onlyOneTouch = true;
    bool openUpdateDrag = false; // raises onTouchMove in every frame while held
    bool shieldDrag = false;     // drags are ignored until the next press
    bool goesOn = false;         // follows a finger that was already down when the stick was shown

    common::Event<vec2> onUpdateDownPos;
    common::Event<vec2, vec2> onTouchBegin; // position, axis
    // Thumb position, axis, whether cancelled, whether the finger moved.
    common::Event<vec2, vec2, bool, bool> onTouchMove;
    common::Event<vec2, vec2, bool> onTouchEnd, onClick; // resting position, axis, whether cancelled
    common::Event<vec2> onReset;                         // resting position

    bool IsDown() const { return m_isDown; }
    vec2 Axis() const { return m_axis; }
    bool IsCancel() const;
    bool IsHeldBy(int pointer) const { return m_isDown && m_lastPointId == pointer; }
    // Held by a key, or by the mouse outside the UI, rather than by a press on the stick.
    bool IsHeldFromAfar() const { return m_isDown && m_lastPointId < engine::Pointer::None; }

    // Called for touches, and for the mouse and keys on desktops, each with its own pointer id.
    void Press(int pointer, vec2 at);
    void DragTo(int pointer, vec2 at);
    void Release(int pointer);
    void Cancel(); // the press

    vec2 downPos{0}, lastPosition{0}, currStartPos{0};
    float maxDistance = 0;
    int64_t lastDragTime = 0; // ms; 0: not held

    void OnPointerDown(engine::Pointer& pointer) override { Press(pointer.Id, pointer.In(Owner())); }
    void OnDrag(engine::Pointer& pointer) override;
    void OnPointerUp(engine::Pointer& pointer) override { Release(pointer.Id); }
    void OnPointerCancel(engine::Pointer& pointer) override;
    float DragThreshold() const override { return 0; }
    bool GoesOn() const override { return goesOn; }
    void OnAwake() override { Cancel(); }
    void OnEnable() override { Cancel(); }
    void OnDisable() override { Cancel(); }
    void OnFrame() override;

  private:
    bool Accept(int pointer);
    void UpdateAxis();
    void Move(vec2 to, bool isFromDrag);

    vec2 m_axis{0};
    bool m_isDown = false, m_isDrag = false;
    int m_lastPointId = engine::Pointer::None;
};

} // namespace client
