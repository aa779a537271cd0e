#pragma once
#include <cstdint>

#include "common/event.h"
#include "engine/ui/pointer.h"

// A stick on the screen: turns a finger on its rectangle into a direction. It knows nothing of the battle; controls
// listen to its events and decide what a press, a drag or a release means. Positions are in its own units, from its
// pivot.
namespace client {

class Joystick : public engine::Component, public engine::Pressable, public engine::Draggable {
  public:
    using vec2 = glm::vec2;

    // Stored.
    bool limitDrag = false;  // a plain button: every release is a click
    vec2 originPosition{0};  // where it rests
    float movableRadius = 2; // how far the thumb travels
    float moveThreshold = 1; // travel before it points anywhere
    bool canCancel = true;   // a release in the zone below is called off
    vec2 cancelPoint{0};
    float cancelRadius = 30;
    bool openDragOut = false; // the middle follows a finger that goes too far
    bool onlyOneTouch = true;
    bool openUpdateDrag = false; // while held, the move is told in every frame
    bool shieldDrag = false;     // drags are ignored until the next press
    bool goesOn = false;         // shown below a finger that lay there before, it follows it

    common::Event<vec2> onUpdateDownPos;
    common::Event<vec2, vec2> onTouchBegin;              // where, axis
    common::Event<vec2, vec2, bool, bool> onTouchMove;   // thumb, axis, is called off, a finger has moved
    common::Event<vec2, vec2, bool> onTouchEnd, onClick; // resting place, axis, is called off
    common::Event<vec2> onReset;                         // resting place

    bool IsDown() const { return m_isDown; }
    vec2 Axis() const { return m_axis; }
    bool IsCancel() const;
    bool IsHeldBy(int pointer) const { return m_isDown && m_lastPointId == pointer; }
    // By a key, or by the mouse out on the battlefield: nobody's thumb is on the stick.
    bool IsHeldFromAfar() const { return m_isDown && m_lastPointId < engine::Pointer::None; }

    // Fingers come here, and the mouse and keys of a desk, each under a number of its own.
    void Press(int pointer, vec2 at);
    void DragTo(int pointer, vec2 at);
    void Release(int pointer);
    void LetGo(); // nothing comes of the press

    vec2 downPos{0}, lastPosition{0}, currStartPos{0};
    float maxDistance = 0;
    int64_t lastDragTime = 0; // 0: not held

    void OnPointerDown(engine::Pointer& pointer) override { Press(pointer.Id, pointer.In(Owner())); }
    void OnDrag(engine::Pointer& pointer) override { DragTo(pointer.Id, pointer.In(Owner())); }
    void OnPointerUp(engine::Pointer& pointer) override { Release(pointer.Id); }
    void OnPointerCancel(engine::Pointer& pointer) override;
    float DragThreshold() const override { return 0; }
    bool GoesOn() const override { return goesOn; }
    void OnAwake() override { LetGo(); }
    void OnEnable() override { LetGo(); }
    void OnDisable() override { LetGo(); }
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
