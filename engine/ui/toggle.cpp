#include "engine/ui/toggle.h"

#include "engine/reflect/register.h"

namespace engine {
COMPONENT(Toggle, Button, isOn, group, onValueChanged, Set)

void Toggle::Set(bool on, bool notify) {
    if (on == isOn) return;
    isOn = on;
    if (on && !group.empty() && Owner().Parent())
        for (Toggle* other : Owner().Parent()->AllBelow<Toggle>(Which::All))
            if (other != this && other->group == group) other->Set(false, notify);
    if (notify) onValueChanged.Raise(on);
}

void Toggle::Arrange() {
    if (Object* mark = Owner().Find("Mark")) mark->Rect->Visible = isOn;
    if (Object* off = Owner().Find("Off")) off->Rect->Visible = !isOn;
}

void Toggle::Click() {
    if (group.empty() || !isOn) Set(!isOn);
    Button::Click();
}

} // namespace engine
