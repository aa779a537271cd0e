#pragma once
#include <array>

#include "engine/scene/object.h"

// Questions about rectangles. They are answered at any time, also before the first frame: what the answer needs is laid
// out at once.
namespace engine {

struct Box2 { // y goes up
    vec2 Min{0}, Max{0};
    vec2 Size() const { return Max - Min; }
    bool Contains(vec2 point) const; // its edges included
    bool operator==(const Box2&) const = default;
};

void LayOut(Object& object); // it and all below
vec2 SizeOf(const Object& object);
Box2 BoxOf(const Object& object);                    // from its pivot
std::array<vec2, 4> CornersOf(const Object& object); // on the canvas, from the lower left on, clockwise
vec2 CanvasPosition(const Object& object);           // of its pivot
void SetCanvasPosition(Object& object, vec2 position);
vec2 LocalPosition(const Object& object); // of its pivot, from its parent's
void SetLocalPosition(Object& object, vec2 position);

// The distances of its lower left and upper right corner from the anchors.
vec2 OffsetMin(const Object& object);
vec2 OffsetMax(const Object& object);
void SetOffsets(Object& object, vec2 min, vec2 max);
void SetWidth(Object& object, float width); // whatever its anchors are
void SetHeight(Object& object, float height);

bool Contains(const Object& object, vec2 canvasPoint);
vec2 ToLocal(const Object& object, vec2 canvasPoint); // from its pivot
vec2 ScreenToLocal(const Object& object, vec2 screen);
vec2 LocalToScreen(const Object& object, vec2 point);

} // namespace engine
