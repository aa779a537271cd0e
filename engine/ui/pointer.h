#pragma once
#include "engine/scene/object.h"
#include "engine/scene/rect.h"

// Fingers and the mouse. A component takes presses by also deriving from one of these and overriding what it needs:
//     struct Stick : Component, Pressable, Draggable {
//         void OnPointerDown(Pointer& finger) override { m_from = finger.In(Owner()); }
//         void OnDrag(Pointer& finger) override { ... }
// A press goes to the topmost object that takes presses at all, and from there up to the nearest one that takes this
// kind: so a drag that begins on a button in a list moves the list, and the button is let go. All components of that
// object that take it get it, in their order. Each finger has a press of its own. A second quick tap doesn't reach the
// panel that the first one has uncovered.
namespace engine {

struct Pointer {
    static constexpr int Mouse = -1, None = -2;
    int Id = None;    // fingers count from 0
    int Button = 0;   // 0: the main one
    vec2 Position{0}; // on the screen, in pixels from the lower left
    vec2 Delta{0};    // since the last event
    vec2 PressPosition{0};
    double PressTime = 0; // UnscaledNow()
    bool IsDragging = false;
    Ref<Object> Over;                    // the topmost object below it now
    Ref<Object> Pressed;                 // the one that has the press
    Ref<Object> Dragged;                 // the one that has the drag
    vec2 In(const Object& object) const; // from that object's pivot, in its own units
};

struct Pressable {
    virtual ~Pressable() = default;
    virtual void OnPointerDown(Pointer&) {}
    virtual void OnPointerUp(Pointer&) {}                                    // wherever the finger is by now
    virtual void OnPointerClick(Pointer&) {}                                 // after that, if it is still on the object
    virtual void OnPointerCancel(Pointer& pointer) { OnPointerUp(pointer); } // something else took the finger over
};
struct Draggable {
    virtual ~Draggable() = default;
    virtual float DragThreshold() const { return 8; } // units that a finger may move before it drags
    virtual bool GoesOn() const { return false; }     // when it comes, or comes back, below a finger
    virtual void OnBeginDrag(Pointer&) {}
    virtual void OnDrag(Pointer&) {}
    virtual void OnEndDrag(Pointer&) {}
};
struct DropTarget {
    virtual ~DropTarget() = default;
    virtual void OnDrop(Pointer&) {} // something dragged is let go here; before its OnEndDrag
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

// For whoever reads the window's events. True: the interface has it, and the game behind must not.
namespace Pointers {
bool Down(int id, vec2 screen, int button = 0);
bool Move(int id, vec2 screen);
bool Up(int id, vec2 screen);
void Cancel(int id); // the system took the finger away
bool Wheel(vec2 screen, vec2 notches);
void Step(); // once a frame, after the layout: lets go of what is no longer there

Object* At(vec2 screen);         // the topmost object that takes presses there; null: none
bool IsDown(int id);             // the interface has this pointer's press
bool Hold(const Object& object); // one of them has pressed it, or something in it
} // namespace Pointers

} // namespace engine
