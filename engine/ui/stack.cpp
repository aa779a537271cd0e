#include "engine/ui/stack.h"

#include <algorithm>

#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/ui/layout.h"

namespace engine {
COMPONENT(Stack, Graphic, vertical, spacing, padding, align, across, stretch)
COMPONENT(Grid, Graphic, cellSize, spacing, padding, columns, align)
COMPONENT(LayoutItem, Graphic, ignore, grow, least)
COMPONENT(ContentFit, Graphic, width, height)

static float Share(Align align) { return align == Align::Left ? 0 : align == Align::Center ? 0.5f : 1; }
static vec2 Around(const vec4& padding) { return {padding.x + padding.z, padding.y + padding.w}; }

template <class Fn>
static void EachPlaced(const Object& object, Fn&& call) {
    for (Object* child : object.Children()) {
        if (!Shows(*child)) continue;
        const auto* item = child->Get<LayoutItem>();
        if (!item || !item->ignore) call(*child, item);
    }
}

// Places the child's centre, given relative to the parent's upper left corner.
static void PutAt(Object& child, vec2 middle) {
    Rect& rect = *child.Rect;
    vec2 fromMiddle = (rect.Pivot - 0.5f) * rect.Size * vec2(child.Scale);
    rect.Position = vec2(middle.x, -middle.y) + fromMiddle;
}

static vec2 SizeIn(const Object& child, float width) {
    Rect& rect = *child.Rect;
    rect.AnchorMin = rect.AnchorMax = {0, 1};
    return rect.Size = DesiredSize(child, width);
}

vec2 Stack::Preferred(float width) {
    const int along = vertical ? 1 : 0;
    const float inside = vertical && stretch && width > 0 ? width - padding.x - padding.z : 0;
    vec2 sum{0};
    int count = 0;
    EachPlaced(Owner(), [&](Object& child, const LayoutItem*) {
        vec2 size = SizeIn(child, inside) * vec2(child.Scale);
        sum[along] += size[along];
        sum[1 - along] = std::max(sum[1 - along], size[1 - along]);
        ++count;
    });
    if (count > 1) sum[along] += spacing * float(count - 1);
    return sum + Around(padding);
}

void Stack::Arrange() {
    const int along = vertical ? 1 : 0, beside = 1 - along;
    const vec2 low{padding.x, padding.y}, room = Area().Size - Around(padding);
    const float free = room[along] - (Preferred(Area().Size.x) - Around(padding))[along];
    float grow = 0;
    EachPlaced(Owner(), [&](Object&, const LayoutItem* item) { grow += item ? item->grow : 0; });
    float at = grow > 0 && free > 0 ? 0 : free * Share(align);
    EachPlaced(Owner(), [&](Object& child, const LayoutItem* item) {
        Rect& rect = *child.Rect;
        if (stretch) rect.Assigned[beside] = rect.Size[beside] = room[beside] / std::max(child.Scale[beside], 1e-4f);
        if (item && item->grow > 0 && free > 0) {
            rect.Size[along] += free * item->grow / grow / std::max(child.Scale[along], 1e-4f);
            rect.Assigned[along] = rect.Size[along];
        }
        vec2 size = rect.Size * vec2(child.Scale), middle;
        middle[along] = at + size[along] / 2;
        middle[beside] = size[beside] / 2 + (room[beside] - size[beside]) * Share(across);
        PutAt(child, low + middle);
        at += size[along] + spacing;
    });
}

int Grid::Columns(float width) const {
    if (columns > 0) return columns;
    float room = width - padding.x - padding.z + spacing.x;
    return std::max(1, int(room / std::max(1.f, cellSize.x + spacing.x) + 0.001f));
}

vec2 Grid::Preferred(float width) {
    int count = 0;
    EachPlaced(Owner(), [&](Object&, const LayoutItem*) { ++count; });
    if (count == 0) return Around(padding);
    int inRow = width > 0 || columns > 0 ? std::min(count, Columns(width)) : count;
    vec2 cells(inRow, (count + inRow - 1) / inRow);
    return cells * (cellSize + spacing) - spacing + Around(padding);
}

void Grid::Arrange() {
    int count = 0, index = 0;
    EachPlaced(Owner(), [&](Object&, const LayoutItem*) { ++count; });
    const int inRow = Columns(Area().Size.x);
    const vec2 step = cellSize + spacing;
    const float width = float(std::min(count, inRow)) * step.x - spacing.x;
    const float left = padding.x + (Area().Size.x - padding.x - padding.z - width) * Share(align);
    EachPlaced(Owner(), [&](Object& child, const LayoutItem*) {
        Rect& rect = *child.Rect;
        rect.AnchorMin = rect.AnchorMax = {0, 1};
        rect.Assigned = rect.Size = cellSize;
        PutAt(child, vec2(left, padding.y) + vec2(index % inRow, index / inRow) * step + cellSize * 0.5f);
        ++index;
    });
}

void ContentFit::Adapt() {
    if (width) Area().SizeDelta.x = 0;
    if (height) Area().SizeDelta.y = 0;
}

} // namespace engine
