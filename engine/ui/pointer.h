#pragma once
#include "engine/scene/object.h"
#include "engine/scene/rect.h"

// Touch and mouse events of the interface. A component handles them by also deriving from these interfaces:
//     struct Stick : Component, Pressable, Draggable {
//         void OnPointerDown(Pointer& finger) override { m_from = finger.In(Owner()); }
//         void OnDrag(Pointer& finger) override { ... }
// Events go to the topmost object at that position, or to its nearest ancestor that handles this kind of event. So a
// drag that starts on a button in a list scrolls the list, and cancels the button's press. All components of that
// object which handle the event receive it, in order. Each finger is tracked separately. Right after a tap has closed a
// panel, a second tap at the same place is ignored, so that it doesn't hit the panel below.
namespace engine {

struct Pointer {
    static constexpr int Mouse = -1, None = -2;
    int Id = None;    // fingers are numbered from 0
    int Button = 0;   // 0: primary
    vec2 Position{0}; // on the screen, in pixels from the lower left
    vec2 Delta{0};    // since the last event
    vec2 PressPosition{0};
    double PressTime = 0; // Time::UnscaledNow() of the press
    bool IsDragging = false;
    Ref<Object> Over;                    // the topmost object below the pointer
    Ref<Object> Pressed;                 // the object that received the press
    Ref<Object> Dragged;                 // the object being dragged
    vec2 In(const Object& object) const; // position relative to the object's pivot, in its own units
};

struct Pressable {
    virtual ~Pressable() = default;
    virtual void OnPointerDown(Pointer&) {}
    virtual void OnPointerUp(Pointer&) {}    // also if the finger has left the object
    virtual void OnPointerClick(Pointer&) {} // after OnPointerUp, if the finger is still on the object
    // A drag or the system has taken over the finger.
    virtual void OnPointerCancel(Pointer& pointer) { OnPointerUp(pointer); }
};
struct Draggable {
    virtual ~Draggable() = default;
    virtual float DragThreshold() const { return 8; } // units before a drag begins; doubled for fingers
    // True: when it appears, it is pressed by fingers that were put down there before.
    virtual bool GoesOn() const { return false; }
    virtual void OnBeginDrag(Pointer&) {}
    virtual void OnDrag(Pointer&) {}
    virtual void OnEndDrag(Pointer&) {}
};
struct DropTarget {
    virtual ~DropTarget() = default;
    virtual void OnDrop(Pointer&) {} // a dragged object was released here; before its OnEndDrag
};
struct Hoverable {
    virtual ~Hoverable() = default;
    virtual void OnPointerEnter(Pointer&) {}
    virtual void OnPointerExit(Pointer&) {}
};
struct WheelTarget {
    virtual ~WheelTarget() = default;
    virtual void OnWheel(Pointer&, vec2 /*notches*/) {}
};

// Entry points for window events. True: the interface has handled it, and the game must ignore it.
namespace Pointers {
bool Down(int id, vec2 screen, int button = 0);
bool Move(int id, vec2 screen);
bool Up(int id, vec2 screen);
void Cancel(int id); // the system has interrupted the touch
bool Wheel(vec2 screen, vec2 notches);
void Step(); // once a frame, after the layout: ends presses on objects that are gone

Object* At(vec2 screen);         // the topmost object there that takes or blocks presses; null: none
bool IsDown(int id);             // the interface handles this pointer's press
bool Hold(const Object& object); // a pointer presses the object or one of its descendants
double SinceLastPress();         // seconds
} // namespace Pointers

} // namespace engine
