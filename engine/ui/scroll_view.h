#pragma once
#include "engine/scene/ui_event.h"
#include "engine/ui/graphic.h"
#include "engine/ui/pointer.h"

namespace engine {

// Moves its content within its viewport: by finger, with a run-out, and back when it was pulled beyond an end.
struct ScrollView : Graphic, Draggable, WheelTarget {
    Ref<Object> content, viewport; // unset: the child "Content", the view's own object
    bool horizontal = false, vertical = true;
    bool elastic = true;     // may be pulled beyond its ends
    float elasticity = 0.1f; // seconds to come back
    bool inertia = true;
    float decelerationRate = 0.135f; // the part of its speed that it keeps each second
    float wheelStep = 60;
    Ref<Object> horizontalBar, verticalBar; // handles that show the place, in a track as long as the view
    UIEvent<vec2> onValueChanged;           // with NormalizedPosition, on every move

    vec2 Velocity{0};          // of the content, in units each second
    vec2 NormalizedPosition(); // 0 to 1 from the lower left: a vertical list begins at 1, a horizontal one at 0
    void SetNormalizedPosition(vec2 place);
    void StopMovement() { Velocity = vec2(0); }
    Object& Content() const;
    Object& Viewport() const;
    vec2 Position() const { return Content().Rect->Position; }
    bool IsDragged() const { return m_finger != Pointer::None; }

    // The steps that lists of their own kind change.
    virtual void SetContentPosition(vec2 position);
    void OnBeginDrag(Pointer& pointer) override;
    void OnDrag(Pointer& pointer) override;
    void OnEndDrag(Pointer& pointer) override;
    void OnLateFrame() override;
    void OnWheel(Pointer& pointer, vec2 notches) override;
    void OnDisable() override;

  private:
    struct Ends { // how far the content stands beyond them
        vec2 Offset{0};
        vec2 Hidden{0}; // its size beyond the viewport's
        vec2 Low{0};    // its lower left corner, from the viewport's
    };
    Ends Measure(vec2 moved = vec2(0)) const;
    void RunOut(float seconds);
    void ShowBars();
    int m_finger = Pointer::None;
    vec2 m_from{0}, m_contentFrom{0}, m_last{0};
};

} // namespace engine
