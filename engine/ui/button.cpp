#include "engine/ui/button.h"

#include "engine/audio/audio.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/group.h"
#include "engine/ui/image.h"
#include "engine/ui/layout.h"

namespace engine {
COMPONENT(Button, Graphic, onClick, interactable, clicksItself, rest, longestPress, pressScale, disabledAlpha,
          pressedSprite, disabledSprite, sound, Click)

static constexpr float PressSpeed = 25; // speed at which m_press eases to its target, per second

bool Button::IsInteractable() const {
    if (!interactable) return false;
    for (const Object* it = &Owner(); it; it = it->Parent()) {
        const auto* group = it->Get<Group>();
        if (group && !group->interactable) return false;
        if (group && group->ignoreParentGroups) return true;
    }
    return true;
}

void Button::Adapt() {
    m_press += ((m_isDown ? 1.f : 0.f) - m_press) * std::min(1.f, StepSeconds * PressSpeed);
    if (pressedSprite.empty() && disabledSprite.empty()) return;
    if (auto* image = Owner().Get<Image>())
        image->StateSprite = !interactable ? disabledSprite : m_isDown ? pressedSprite : std::string();
}

void Button::Enter(DrawState& state) {
    if (!interactable) state.Alpha *= disabledAlpha;
}

void Button::OnPointerDown(Pointer& pointer) {
    m_isDown = pointer.Button == 0 && IsInteractable() && Time::UnscaledNow() >= m_restsUntil;
}
void Button::OnPointerUp(Pointer&) {
    m_wasDown = m_isDown;
    m_isDown = false;
}
void Button::OnPointerClick(Pointer& pointer) {
    if (!std::exchange(m_wasDown, false) || !clicksItself || !IsInteractable()) return;
    if (longestPress > 0 && Time::UnscaledNow() - pointer.PressTime > double(longestPress)) return;
    m_restsUntil = Time::UnscaledNow() + double(rest);
    Audio::Play(sound.IsSet() ? sound.Path : DefaultSound);
    Click();
}
void Button::OnDisable() {
    m_isDown = m_wasDown = false;
    m_press = 0;
}

} // namespace engine
