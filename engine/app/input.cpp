#include "engine/app/input.h"

#include <SDL.h>

#include <bitset>
#include <optional>

#include "common/lifetimes.h"
#include "engine/app/device.h"

namespace engine {
namespace {

struct State {
    std::bitset<SDL_NUM_SCANCODES> Held, Pressed, Released;
    std::bitset<8> Buttons;
    glm::vec2 Mouse{0.5f};
    bool HasMoved = false; // the mouse, in this frame
    float Wheel = 0;
    std::vector<Press> Presses;
    std::vector<Press> Down;     // latest position of each pressed finger
    std::optional<bool> ByTouch; // nullopt: no input yet
};
auto& Now = common::PerGame<State>();

void Note(const Press& press) {
    Now.Presses.push_back(press);
    std::erase_if(Now.Down, [&](const Press& each) { return each.Finger == press.Finger; });
    if (press.Phase == PressPhase::Began || press.Phase == PressPhase::Moved) Now.Down.push_back(press);
}

int ButtonOf(const SDL_MouseButtonEvent& event) {
    return event.button == SDL_BUTTON_LEFT ? 0 : event.button == SDL_BUTTON_RIGHT ? 1 : 2;
}

void TakeButton(const SDL_MouseButtonEvent& event, glm::vec2 size) {
    if (event.which == SDL_TOUCH_MOUSEID) return; // also reported as a finger event
    int button = ButtonOf(event);
    bool down = event.state == SDL_PRESSED;
    Now.Mouse = glm::vec2(event.x, event.y) / size;
    Now.Buttons[size_t(button)] = down;
    if (button == 0) Note({MouseFinger, down ? PressPhase::Began : PressPhase::Ended, Now.Mouse});
}

} // namespace

bool Input::IsHeld(Key key) { return Now.Held[size_t(key)]; }
bool Input::WasPressed(Key key) { return Now.Pressed[size_t(key)]; }
bool Input::WasReleased(Key key) { return Now.Released[size_t(key)]; }
std::string Input::NameOf(Key key) {
    const auto place = SDL_Scancode(key);
    // Greek, Cyrillic and other keyboards show the American letters, too. French ones need Shift for digits.
    const bool isLatin = SDL_GetScancodeFromKey(SDLK_a) != SDL_SCANCODE_UNKNOWN;
    return isLatin && key <= Key::Z ? SDL_GetKeyName(SDL_GetKeyFromScancode(place)) : SDL_GetScancodeName(place);
}
glm::vec2 Input::Mouse() { return Now.Mouse; }
bool Input::IsMouseHeld(int button) { return Now.Buttons[size_t(button)]; }
float Input::Wheel() { return Now.Wheel; }
std::span<Press> Input::Presses() { return Now.Presses; }
bool Input::UsesTouch() { return Now.ByTouch.value_or(Device::IsMobile()); }
bool Input::SetUsesTouch(bool touch) {
    const bool isOther = touch != UsesTouch();
    Now.ByTouch = touch;
    if (isOther) OnUsesTouchChanged.Raise();
    return isOther;
}

void Input::KeepMouse(bool keeps) {
    SDL_Window* window = SDL_GetKeyboardFocus();
    if (!window || keeps == SDL_GetWindowMouseGrab(window)) return;
    // While the player drags the window, the desktop has the mouse: no movements arrive, and SDL would wait for it.
    if (!keeps || Now.HasMoved) SDL_SetWindowMouseGrab(window, SDL_bool(keeps));
}

void Input::BeginFrame() {
    Now.Pressed.reset();
    Now.Released.reset();
    Now.Wheel = 0;
    Now.HasMoved = false;
    Now.Presses.clear();
}

void Input::HandleEvent(const SDL_Event& event, glm::vec2 size) {
    switch (event.type) {
    case SDL_KEYDOWN:
    case SDL_KEYUP: {
        size_t key = event.key.keysym.scancode;
        bool down = event.type == SDL_KEYDOWN;
        if (down && !event.key.repeat) Now.Pressed[key] = true;
        // Buttons of phones, such as volume and back, have higher codes and don't mean that there is a keyboard.
        if (down && key <= size_t(Key::Up)) SetUsesTouch(false);
        if (!down) Now.Released[key] = true;
        Now.Held[key] = down;
        break;
    }
    case SDL_MOUSEMOTION:
        if (event.motion.which == SDL_TOUCH_MOUSEID) break;
        Now.Mouse = glm::vec2(event.motion.x, event.motion.y) / size;
        Now.HasMoved = true;
        if (Now.Buttons[0]) Note({MouseFinger, PressPhase::Moved, Now.Mouse});
        break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        TakeButton(event.button, size);
        break;
    case SDL_MOUSEWHEEL:
        Now.Wheel += event.wheel.preciseY;
        break;
    case SDL_FINGERDOWN:
        Note({event.tfinger.fingerId, PressPhase::Began, {event.tfinger.x, event.tfinger.y}});
        break;
    case SDL_FINGERMOTION:
        Note({event.tfinger.fingerId, PressPhase::Moved, {event.tfinger.x, event.tfinger.y}});
        break;
    case SDL_FINGERUP:
        Note({event.tfinger.fingerId, PressPhase::Ended, {event.tfinger.x, event.tfinger.y}});
        break;
    case SDL_WINDOWEVENT:
        if (event.window.event != SDL_WINDOWEVENT_FOCUS_LOST) break;
        ReleaseAll();
        SDL_SetWindowMouseGrab(SDL_GetWindowFromID(event.window.windowID), SDL_FALSE);
        break;
    case SDL_APP_WILLENTERBACKGROUND:
        ReleaseAll();
        break;
    }
}

void Input::ReleaseAll() {
    Now.Released |= Now.Held;
    Now.Held.reset();
    Now.Buttons.reset();
    // SDL reports touches that the system takes away as lifted fingers.
    for (Press& press : Now.Presses)
        if (press.Phase == PressPhase::Ended) press.Phase = PressPhase::Cancelled;
    for (const Press& press : std::vector(Now.Down)) Note({press.Finger, PressPhase::Cancelled, press.At});
}

} // namespace engine
