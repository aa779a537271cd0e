#include "client/input/desk_key.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "client/framework/engine_object_extend.h"
#include "client/input/joystick.h"
#include "client/input/stick_control.h"
#include "client/widgets/press_by_key.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/template.h"
#include "engine/ui/canvas.h"
#include "engine/ui/input_field.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text.h"

namespace client {
using engine::Input::WasPressed, engine::Key;

COMPONENT(DeskKey, engine::Component, key, isHeard, place)

constexpr int KeyFinger = -100; // first pointer id of the keys, counting down; touches and the mouse have others

Key DeskKey::Code() const {
    const char letter = key.empty() ? 'A' : key[0];
    if (letter == '0') return Key::Digit0;
    return letter < 'A' ? Key(int(Key::Digit1) + letter - '1') : Key(int(Key::A) + letter - 'A');
}

void DeskKey::Step() {
    if (engine::Keyboard::Focus()) return; // the player is typing
    if (std::ranges::any_of(s_shown, [](const DeskKey* each) { return each->isHeard && WasPressed(each->Code()); }))
        OnPress.Raise();
    const std::vector<DeskKey*> shown = s_shown; // a copy, as a press may enable and disable others
    for (DeskKey* each : shown)
        if (each->isHeard && std::ranges::count(s_shown, each) && WasPressed(each->Code()) &&
            !each->Owner().Get<Joystick>())
            PressByKey(each->Owner());
}

void DeskKey::OnDisable() { std::erase(s_shown, this); }

void DeskKey::OnFrame() {
    const bool isShown = !engine::Input::UsesTouch();
    if (isShown && !m_sign) {
        m_sign = &engine::Instantiate(engine::Template("Prefabs/Battle/KeySign"), &Owner());
        m_sign->Rect->Position = place;
    }
    SetShown(m_sign, isShown);
    if (isShown) m_sign->GetBelow<engine::Text>()->text = engine::Input::NameOf(Code()); // the layout may change
    if (isHeard) Hold();
}

void DeskKey::Hold() {
    auto* stick = Owner().Get<Joystick>();
    if (!stick) return;
    const int finger = KeyFinger - int(Code());
    const auto* control = Owner().GetAbove<StickControl>();
    if (WasPressed(Code()) && !engine::Keyboard::Focus() && IsReached(Owner())) {
        m_from = control ? glm::vec2(0) : VectorToMouse();
        stick->Press(finger, stick->originPosition);
    }
    if (!stick->IsHeldBy(finger)) return;
    const float reach = control ? control->Reach() : 0;
    glm::vec2 drag = VectorToMouse() - m_from;
    constexpr float MinMove = 0.5f; // world units; smaller mouse movements are ignored
    if (!control && glm::length(drag) < MinMove) drag = glm::vec2(0);
    drag = reach > 0 ? drag / std::max(reach, glm::length(drag)) : Normalized(drag);
    drag *= stick->movableRadius * 0.99f;
    // The mouse may also point at a choice around the stick.
    const glm::vec2 mouse = engine::Input::Mouse(), size(engine::Screen::Width(), engine::Screen::Height());
    const glm::vec2 pointed = engine::ScreenToLocal(Owner(), glm::vec2(mouse.x, 1 - mouse.y) * size);
    if (!control && glm::length(pointed) < 1.5f * stick->movableRadius) drag = pointed;
    stick->DragTo(finger, stick->downPos + drag);
    if (engine::Input::WasReleased(Code())) return stick->Release(finger);
    if (!engine::Input::IsHeld(Code())) stick->Cancel(); // the window has lost the keyboard focus
}

} // namespace client
