#pragma once
#include "engine/scene/ui_event.h"
#include "engine/ui/graphic.h"
#include "engine/ui/pointer.h"

namespace engine {

// Selects a value from a range. The optional child "Fill" extends to the value, the child "Handle" marks it.
struct Slider : Graphic, Pressable, Draggable {
    float value = 0, minValue = 0, maxValue = 1;
    bool wholeNumbers = false, vertical = false, interactable = true;
    UIEvent<float> onValueChanged;
    void Set(float to, bool notify = true); // clamped to the range
    float Share() const;                    // position within the range, 0 to 1
    void Arrange() override;
    void OnPointerDown(Pointer& pointer) override;
    float DragThreshold() const override { return 0; }
    void OnDrag(Pointer& pointer) override;

  private:
    void Follow(const Pointer& pointer);
};

} // namespace engine
