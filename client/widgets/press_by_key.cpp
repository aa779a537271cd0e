#include "client/widgets/press_by_key.h"

#include "engine/ui/canvas.h"
#include "engine/ui/pointer.h"
#include "engine/ui/rectangle.h"

namespace client {

static glm::vec2 MiddleOf(const engine::Object& control) { // centre of the control on the screen
    const auto corners = engine::CornersOf(control);
    return engine::Screen::FromCanvas((corners[0] + corners[2]) / 2.f);
}

bool IsReached(const engine::Object& control) {
    const engine::Object* top = engine::Pointers::At(MiddleOf(control));
    return top && (top == &control || top->IsBelow(control));
}

bool PressByKey(const engine::Object& control) {
    constexpr int Finger = 1000; // pointer id outside the range of real fingers
    if (!IsReached(control)) return false;
    const glm::vec2 at = MiddleOf(control);
    engine::Pointers::Down(Finger, at);
    engine::Pointers::Up(Finger, at);
    return true;
}

} // namespace client
