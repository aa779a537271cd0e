#include "engine/ui/slider.h"

#include <algorithm>
#include <cmath>

#include "engine/reflect/register.h"
#include "engine/ui/rectangle.h"

namespace engine {
COMPONENT(Slider, Graphic, value, minValue, maxValue, wholeNumbers, vertical, interactable, onValueChanged, Set)

float Slider::Share() const {
    return maxValue == minValue ? 0 : std::clamp((value - minValue) / (maxValue - minValue), 0.f, 1.f);
}

void Slider::Set(float to, bool notify) {
    if (wholeNumbers) to = std::round(to);
    to = std::clamp(to, std::min(minValue, maxValue), std::max(minValue, maxValue));
    if (to == value) return;
    value = to;
    if (notify) onValueChanged.Raise(value);
}

void Slider::Arrange() {
    const int along = vertical ? 1 : 0;
    if (Object* fill = Owner().Find("Fill")) fill->Rect->AnchorMax[along] = Share();
    if (Object* handle = Owner().Find("Handle"))
        handle->Rect->AnchorMin[along] = handle->Rect->AnchorMax[along] = Share();
}

void Slider::Follow(const Pointer& pointer) {
    if (!interactable || pointer.Button != 0) return;
    const int along = vertical ? 1 : 0;
    const Box2 box = BoxOf(Owner());
    const float length = box.Size()[along];
    if (length <= 0) return;
    const float share = std::clamp((pointer.In(Owner())[along] - box.Min[along]) / length, 0.f, 1.f);
    Set(minValue + share * (maxValue - minValue));
}
void Slider::OnPointerDown(Pointer& pointer) { Follow(pointer); }
void Slider::OnDrag(Pointer& pointer) { Follow(pointer); }

} // namespace engine
