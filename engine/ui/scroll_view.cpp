#include "engine/ui/scroll_view.h"

#include <algorithm>
#include <cmath>

#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/maths.h"
#include "engine/scene/scene.h"
#include "engine/ui/rectangle.h"

namespace engine {
COMPONENT(ScrollView, Graphic, content, viewport, horizontal, vertical, elastic, elasticity, inertia, decelerationRate,
          wheelStep, horizontalBar, verticalBar, onValueChanged)

static constexpr float AtRest = 1; // speed below which it stops, in units per second

Object& ScrollView::Content() const {
    if (content) return *content;
    Object* found = Owner().FindBelow("Content");
    if (!found) throw common::InvalidOperationError(Owner().Name + " has no child Content to scroll");
    return *found;
}
Object& ScrollView::Viewport() const { return viewport ? *viewport : Owner(); }

// The content's position relative to the view, if it were moved by `moved`.
ScrollView::Ends ScrollView::Measure(vec2 moved) const {
    const Object& inside = Content();
    const vec2 view = SizeOf(Viewport());
    vec2 size = SizeOf(inside), pivot = inside.Rect->Pivot;
    const vec2 anchor = inside.Rect->AnchorMin + (inside.Rect->AnchorMax - inside.Rect->AnchorMin) * pivot;
    vec2 low = anchor * view + inside.Rect->Position + moved - pivot * size;
    Ends ends;
    for (int axis = 0; axis < 2; ++axis) {
        if (size[axis] < view[axis]) { // a content smaller than the view counts as large as the view
            low[axis] -= (view[axis] - size[axis]) * pivot[axis];
            size[axis] = view[axis];
        }
        ends.Hidden[axis] = size[axis] - view[axis];
        const float before = low[axis], after = view[axis] - low[axis] - size[axis];
        if (before > 0.001f)
            ends.Offset[axis] = -before;
        else if (after > 0.001f)
            ends.Offset[axis] = after;
    }
    ends.Low = low;
    if (!horizontal) ends.Offset.x = 0;
    if (!vertical) ends.Offset.y = 0;
    return ends;
}

void ScrollView::SetContentPosition(vec2 position) {
    vec2& now = Content().Rect->Position;
    if (horizontal) now.x = position.x;
    if (vertical) now.y = position.y;
}

vec2 ScrollView::NormalizedPosition() {
    const Ends ends = Measure();
    return {ends.Hidden.x > 0 ? -ends.Low.x / ends.Hidden.x : 0, ends.Hidden.y > 0 ? -ends.Low.y / ends.Hidden.y : 1};
}
void ScrollView::SetNormalizedPosition(vec2 place) {
    const Ends ends = Measure();
    SetContentPosition(Position() - ends.Low - place * ends.Hidden);
}

// --- Dragging

void ScrollView::OnBeginDrag(Pointer& pointer) {
    if (pointer.Button != 0 || IsDragged()) return;
    m_finger = pointer.Id;
    m_from = pointer.In(Viewport());
    m_contentFrom = Position();
    Velocity = vec2(0);
}

static float Stretched(float beyond, float view) { // rubber band: the resistance grows with the distance
    return (1 - 1 / (std::abs(beyond) * 0.55f / view + 1)) * view * (beyond < 0 ? -1.f : 1.f);
}

void ScrollView::OnDrag(Pointer& pointer) {
    if (pointer.Id != m_finger) return;
    vec2 position = m_contentFrom + pointer.In(Viewport()) - m_from;
    const vec2 beyond = Measure(position - Position()).Offset, view = SizeOf(Viewport());
    position += beyond;
    for (int axis = 0; axis < 2; ++axis)
        if (elastic && beyond[axis] != 0) position[axis] -= Stretched(beyond[axis], view[axis]);
    SetContentPosition(position);
}

void ScrollView::OnEndDrag(Pointer& pointer) {
    if (pointer.Id == m_finger) m_finger = Pointer::None;
}
void ScrollView::OnDisable() {
    m_finger = Pointer::None;
    Velocity = vec2(0);
}

void ScrollView::OnWheel(Pointer&, vec2 notches) {
    vec2 steps(-notches.x, -notches.y);
    if (!vertical) steps.x -= notches.y;
    const vec2 moved = steps * wheelStep;
    SetContentPosition(Position() + moved + Measure(moved).Offset);
}

// --- Each frame

void ScrollView::OnLateFrame() {
    const float seconds = Time::Delta();
    if (seconds > 0) {
        if (IsDragged()) {
            if (inertia) Velocity += ((Position() - m_last) / seconds - Velocity) * std::min(1.f, seconds * 10);
        } else
            ApplyInertia(seconds);
    }
    ShowBars();
    if (Position() == m_last) return;
    m_last = Position();
    onValueChanged.Raise(NormalizedPosition());
}

void ScrollView::ApplyInertia(float seconds) {
    const vec2 beyond = Measure().Offset;
    if (beyond == vec2(0) && Velocity == vec2(0)) return;
    vec2 position = Position();
    for (int axis = 0; axis < 2; ++axis) {
        if (elastic && beyond[axis] != 0) {
            const float target = position[axis] + beyond[axis];
            position[axis] = SmoothDamp(position[axis], target, Velocity[axis], elasticity, seconds);
            if (std::abs(Velocity[axis]) < AtRest) Velocity[axis] = 0;
            if (std::abs(position[axis] - target) < 0.05f) position[axis] = target;
        } else if (inertia) {
            Velocity[axis] *= std::pow(decelerationRate, seconds);
            if (std::abs(Velocity[axis]) < AtRest) Velocity[axis] = 0;
            position[axis] += Velocity[axis] * seconds;
        } else
            Velocity[axis] = 0;
    }
    if (!elastic) position += Measure(position - Position()).Offset;
    SetContentPosition(position);
}

void ScrollView::ShowBars() {
    if (!horizontalBar && !verticalBar) return;
    const Ends ends = Measure();
    const vec2 view = SizeOf(Viewport()), place = NormalizedPosition();
    const Ref<Object> bars[] = {horizontalBar, verticalBar};
    for (int axis = 0; axis < 2; ++axis) {
        if (!bars[axis]) continue;
        Rect& bar = *bars[axis]->Rect;
        bar.Visible = ends.Hidden[axis] > 0.5f;
        const float length = view[axis] / std::max(1.f, view[axis] + ends.Hidden[axis]);
        bar.AnchorMin[axis] = std::clamp(place[axis], 0.f, 1.f) * (1 - length);
        bar.AnchorMax[axis] = bar.AnchorMin[axis] + length;
    }
}

} // namespace engine
