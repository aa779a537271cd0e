#include "engine/ui/layout.h"

#include <algorithm>
#include <utility>

#include "engine/ui/canvas.h"
#include "engine/ui/rectangle.h"

namespace engine {

vec2 DesiredSize(const Object& object, float width) {
    const Rect& rect = *object.Rect;
    vec2 size = rect.SizeDelta;
    bool isOpen[2] = {size.x == 0 && rect.AnchorMin.x == rect.AnchorMax.x,
                      size.y == 0 && rect.AnchorMin.y == rect.AnchorMax.y};
    if (!isOpen[0] && !isOpen[1]) return size;
    if (width == 0 && !isOpen[0] && rect.AnchorMin.x == rect.AnchorMax.x) width = size.x;
    EachGraphic(object, [&](Graphic& graphic) {
        vec2 wish = graphic.Preferred(width);
        for (int axis = 0; axis < 2; ++axis)
            if (isOpen[axis]) size[axis] = std::max(size[axis], wish[axis]);
    });
    return size;
}

static void ComputeRect(Object& object, vec2 around, const Frame2& world) {
    float pressed = 1;
    EachGraphic(object, [&](Graphic& graphic) {
        graphic.Adapt();
        pressed *= graphic.ShownScale();
    });
    Rect& rect = *object.Rect;
    const vec2 low = (rect.AnchorMin - 0.5f) * around, span = (rect.AnchorMax - rect.AnchorMin) * around;
    rect.Size = span + DesiredSize(object, rect.Assigned.x > 0 ? rect.Assigned.x
                                           : span.x > 0        ? span.x + rect.SizeDelta.x
                                                               : 0);
    for (int axis = 0; axis < 2; ++axis)
        if (rect.Assigned[axis] > 0) rect.Size[axis] = rect.Assigned[axis];
    rect.Assigned = vec2(0);
    const vec2 pivot = low + span * rect.Pivot + rect.Position;

    vec2 x(object.Scale.x, 0), y(0, object.Scale.y);
    if (const glm::quat& turn = object.Rotation; turn.w != 1) {
        x = vec2(turn * glm::vec3(1, 0, 0)) * object.Scale.x;
        y = vec2(turn * glm::vec3(0, 1, 0)) * object.Scale.y;
    }
    rect.World.X = world.X * x.x + world.Y * x.y;
    rect.World.Y = world.X * y.x + world.Y * y.y;
    rect.World.Center = world.At(pivot);
    rect.World.Center = rect.World.At((vec2(0.5f) - rect.Pivot) * rect.Size);
    rect.World.X *= pressed; // scaled about the centre, wherever the pivot is
    rect.World.Y *= pressed;
}

// Guards against recursion: arranging children may itself query their positions.
static void Arrange(const Object& object) {
    static const Object* arranged = nullptr;
    if (arranged == &object) return;
    const Object* before = std::exchange(arranged, &object);
    EachGraphic(object, [](Graphic& graphic) { graphic.Arrange(); });
    arranged = before;
}

void PlaceChildren(Object& object) {
    Arrange(object);
    for (Object* child : object.Children()) {
        if (!Shows(*child)) continue;
        ComputeRect(*child, object.Rect->Size, object.Rect->World);
        PlaceChildren(*child);
    }
}

void PlaceRoot(Object& root) {
    if (root.Get<Canvas>()) {
        root.Rect->Size = Screen::Size();
        root.Rect->World = {};
    } else
        ComputeRect(root, Screen::Size(), {});
}

// --- Queries between layouts

// Lays out the rectangle and all its ancestors now.
static const Rect& UpdateRect(const Object& asked) {
    Object& object = const_cast<Object&>(asked);
    Object* parent = object.Parent();
    if (!parent || !parent->Rect) {
        PlaceRoot(object);
        return *object.Rect;
    }
    const Rect& around = UpdateRect(*parent);
    Arrange(*parent);
    ComputeRect(object, around.Size, around.World);
    return *object.Rect;
}

void LayOut(Object& object) {
    UpdateRect(object);
    PlaceChildren(object);
}

bool Box2::Contains(vec2 point) const {
    return point.x >= Min.x && point.y >= Min.y && point.x <= Max.x && point.y <= Max.y;
}

vec2 SizeOf(const Object& object) { return UpdateRect(object).Size; }

static Box2 Box(const Rect& rect) { return {-rect.Pivot * rect.Size, (vec2(1) - rect.Pivot) * rect.Size}; }
Box2 BoxOf(const Object& object) { return Box(UpdateRect(object)); }

std::array<vec2, 4> CornersOf(const Object& object) {
    const Rect& rect = UpdateRect(object);
    vec2 half = rect.Size * 0.5f;
    return {rect.World.At(-half), rect.World.At({-half.x, half.y}), rect.World.At(half),
            rect.World.At({half.x, -half.y})};
}

static vec2 PivotOf(const Rect& rect) { return rect.World.At((rect.Pivot - 0.5f) * rect.Size); }

// From the canvas to the rectangle's own units, relative to its centre.
static vec2 InRect(const Rect& rect, vec2 point) {
    const vec2 offset = point - rect.World.Center, x = rect.World.X, y = rect.World.Y;
    float area = x.x * y.y - x.y * y.x;
    if (area == 0) return vec2(1e9f); // scaled to zero: contains no point
    return vec2(offset.x * y.y - offset.y * y.x, x.x * offset.y - x.y * offset.x) / area;
}

vec2 CanvasPosition(const Object& object) { return PivotOf(UpdateRect(object)); }

// Position of the pivot for Rect::Position (0, 0), relative to the parent's centre.
static vec2 Anchor(const Object& object, vec2 around) {
    const Rect& rect = *object.Rect;
    return (rect.AnchorMin + (rect.AnchorMax - rect.AnchorMin) * rect.Pivot - 0.5f) * around;
}

void SetCanvasPosition(Object& object, vec2 position) {
    const Object* parent = object.Parent();
    if (!parent || !parent->Rect) {
        object.Rect->Position = position - Anchor(object, Screen::Size());
        return;
    }
    const Rect& around = UpdateRect(*parent);
    object.Rect->Position = InRect(around, position) - Anchor(object, around.Size);
}

static Rect Around(const Object& object) { // the parent's rectangle, or the whole canvas
    const Object* parent = object.Parent();
    if (parent && parent->Rect) return UpdateRect(*parent);
    Rect canvas;
    canvas.Size = Screen::Size();
    return canvas;
}

vec2 LocalPosition(const Object& object) {
    Rect around = Around(object);
    return Anchor(object, around.Size) + object.Rect->Position - (around.Pivot - 0.5f) * around.Size;
}
void SetLocalPosition(Object& object, vec2 position) {
    Rect around = Around(object);
    object.Rect->Position = position + (around.Pivot - 0.5f) * around.Size - Anchor(object, around.Size);
}

static void SetExtent(Object& object, int axis, float extent) {
    Rect& rect = *object.Rect;
    rect.SizeDelta[axis] = extent - (rect.AnchorMax[axis] - rect.AnchorMin[axis]) * Around(object).Size[axis];
}
void SetWidth(Object& object, float width) { SetExtent(object, 0, width); }
void SetHeight(Object& object, float height) { SetExtent(object, 1, height); }

bool Contains(const Object& object, vec2 canvasPoint) {
    vec2 at = glm::abs(InRect(*object.Rect, canvasPoint)), half = object.Rect->Size * 0.5f;
    return at.x <= half.x && at.y <= half.y;
}
vec2 ToLocal(const Object& object, vec2 canvasPoint) {
    const Rect& rect = UpdateRect(object);
    return InRect(rect, canvasPoint) - (rect.Pivot - 0.5f) * rect.Size;
}
vec2 ScreenToLocal(const Object& object, vec2 screen) { return ToLocal(object, Screen::ToCanvas(screen)); }
vec2 LocalToScreen(const Object& object, vec2 point) {
    const Rect& rect = UpdateRect(object);
    return Screen::FromCanvas(rect.World.At(point + (rect.Pivot - 0.5f) * rect.Size));
}

} // namespace engine
