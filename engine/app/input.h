#pragma once
#include <glm/vec2.hpp>
#include <span>
#include <string>

#include "common/event.h"

// Input of this frame: keys, mouse and touches. The interface handles presses first and marks those as Taken; the game
// reads the rest: Input::IsHeld(Key::W).
union SDL_Event;
namespace engine {

enum class Key : uint16_t { // USB HID usage codes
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
    Back = 270 // the back button of phones
};

enum class PressPhase : uint8_t { Began, Moved, Ended, Cancelled };
// An event of a press, by a finger or the left mouse button.
struct Press {
    int64_t Finger = 0; // the system's id of the finger, or MouseFinger
    PressPhase Phase = PressPhase::Began;
    glm::vec2 At{0};    // fractions of the window's size, y down
    bool Taken = false; // handled by the interface
};
inline constexpr int64_t MouseFinger = -1;

namespace Input {

bool IsHeld(Key key);
bool WasPressed(Key key); // in this frame
bool WasReleased(Key key);
std::string NameOf(Key key);  // as the player's keyboard shows it: Key::Q is "A" on a French one
glm::vec2 Mouse();            // fractions of the window's size, y down
bool IsMouseHeld(int button); // 0: left, 1: right, 2: middle
float Wheel();                // notches turned in this frame
void KeepMouse(bool keeps);   // inside the window, until it loses focus
std::span<Press> Presses();   // the events of this frame, in order

// Whether the player uses touch rather than keyboard and mouse. Decided by the latest input, and before any input by
// the device. Controls that differ between the two depend on it.
bool UsesTouch();
inline common::Event<> OnUsesTouchChanged; // raised when UsesTouch() changes

// For the main loop. ReleaseAll ends all held keys and presses when the window loses focus.
void BeginFrame();
void HandleEvent(const SDL_Event& event, glm::vec2 windowSize);
void ReleaseAll();
bool SetUsesTouch(bool touch); // records the kind of input; true: it has changed

} // namespace Input
} // namespace engine
