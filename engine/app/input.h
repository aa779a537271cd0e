#pragma once
#include <glm/vec2.hpp>
#include <span>

#include "common/event.h"

// Keys, mouse and fingers of this frame. The interface takes its presses first, through its canvases; whoever reads
// these asks for what is left: Input::IsHeld(Key::W).
union SDL_Event;
namespace engine {

enum class Key : uint16_t { // numbered as on the keyboard's wire
    A = 4,
    B,
    C,
    D,
    E,
    F,
    G,
    H,
    I,
    J,
    K,
    L,
    M,
    N,
    O,
    P,
    Q,
    R,
    S,
    T,
    U,
    V,
    W,
    X,
    Y,
    Z,
    Digit1 = 30,
    Digit2,
    Digit3,
    Digit4,
    Digit5,
    Digit6,
    Digit7,
    Digit8,
    Digit9,
    Digit0,
    Return = 40,
    Escape,
    Backspace,
    Tab,
    Space,
    F1 = 58,
    F2,
    F3,
    F4,
    F5,
    F6,
    F7,
    F8,
    F9,
    F10,
    F11,
    F12,
    Delete = 76,
    Right = 79,
    Left,
    Down,
    Up,
    LeftControl = 224,
    LeftShift,
    LeftAlt,
    Back = 270 // a phone's, for the way back
};

// One press from its beginning to its end: a finger, or the mouse's left button. Positions go from 0 to 1 of the
// window, y down.
enum class PressPhase : uint8_t { Began, Moved, Ended, Cancelled };
struct Press {
    int64_t Finger = 0; // MouseFinger: the mouse
    PressPhase Phase = PressPhase::Began;
    glm::vec2 At{0};
    bool Taken = false; // by the interface
};
inline constexpr int64_t MouseFinger = -1;

namespace Input {

bool IsHeld(Key key);
bool WasPressed(Key key); // in this frame
bool WasReleased(Key key);
glm::vec2 Mouse();            // 0 to 1 of the window, y down
bool IsMouseHeld(int button); // 0: left, 1: right, 2: middle
float Wheel();                // turned in this frame
std::span<Press> Presses();   // what happened to each in this frame, in order

// Whether he plays with his fingers on the glass, or by keys and mouse: what he used last tells, and the device as long
// as he used nothing. Whatever is different for the two asks here.
bool IsByTouch();
inline common::Event<> OnByTouch; // it has changed

// The loop's side. All that is held ends when the window loses the focus.
void BeginFrame();
void Take(const SDL_Event& event, glm::vec2 windowSize);
void ReleaseAll();
bool PlayBy(bool touch); // true: he did otherwise before

} // namespace Input
} // namespace engine
