#pragma once
#include "engine/scene/ui_event.h"
#include "engine/ui/graphic.h"
#include "engine/ui/pointer.h"

namespace engine {

// Scrolls its content within a viewport by dragging, with inertia, and springs back when pulled beyond an end.
struct ScrollView : Graphic, Draggable, WheelTarget {
    Ref<Object> content, viewport; // default: the child "Content", and the view's own object
    bool horizontal = false, vertical = true;
    bool elastic = true;     // can be pulled beyond its ends
    float elasticity = 0.1f; // seconds to spring back
    bool inertia = true;
    float decelerationRate = 0.135f;        // fraction of the speed left after a second
    float wheelStep = 60;                   // units per notch
    Ref<Object> horizontalBar, verticalBar; // scroll bar handles, in tracks as long as the view
    UIEvent<vec2> onValueChanged;           // with NormalizedPosition, on each move

    vec2 Velocity{0};          // of the content, in units per second
    vec2 NormalizedPosition(); // 0 to 1 from the lower left: a vertical list starts at 1, a horizontal one at 0
    void SetNormalizedPosition(vec2 place);
    void StopMovement() { Velocity = vec2(0); }
    Object& Content() const;
    Object& Viewport() const;
    vec2 Position() const { return Content().Rect->Position; }
    bool IsDragged() const { return m_finger != Pointer::None; }

    // Overridden by lists that create their rows on demand.
    virtual void SetContentPosition(vec2 position);
    void OnBeginDrag(Pointer& pointer) override;
    void OnDrag(Pointer& pointer) override;
    void OnEndDrag(Pointer& pointer) override;
    void OnLateFrame() override;
    void OnWheel(Pointer& pointer, vec2 notches) override;
    void OnDisable() override;

  private:
    struct Ends {       // position of the content relative to the viewport
        vec2 Offset{0}; // moves it back to the nearest end; 0: it isn't beyond one
        vec2 Hidden{0}; // part of its size that doesn't fit into the viewport
        vec2 Low{0};    // its lower left corner relative to the viewport's
    };
    Ends Measure(vec2 moved = vec2(0)) const;
    void ApplyInertia(float seconds);
    void ShowBars();
    int m_finger = Pointer::None;
    vec2 m_from{0}, m_contentFrom{0}, m_last{0};
};

} // namespace engine
