#pragma once
#include <array>

#include "engine/scene/object.h"

// Queries and changes of interface rectangles. They work at any time, even before the first frame: the required part of
// the layout is computed on demand.
namespace engine {

struct Box2 { // y points up
    vec2 Min{0}, Max{0};
    vec2 Size() const { return Max - Min; }
    bool Contains(vec2 point) const; // edges included
    bool operator==(const Box2&) const = default;
};

void LayOut(Object& object); // with everything below it
vec2 SizeOf(const Object& object);
Box2 BoxOf(const Object& object);                    // relative to its pivot
std::array<vec2, 4> CornersOf(const Object& object); // on the canvas, clockwise from the lower left
vec2 CanvasPosition(const Object& object);           // of its pivot
void SetCanvasPosition(Object& object, vec2 position);
vec2 LocalPosition(const Object& object); // of its pivot, relative to the parent's pivot
void SetLocalPosition(Object& object, vec2 position);

void SetWidth(Object& object, float width); // independent of its anchors
void SetHeight(Object& object, float height);

bool Contains(const Object& object, vec2 canvasPoint);
vec2 ToLocal(const Object& object, vec2 canvasPoint); // relative to its pivot
vec2 ScreenToLocal(const Object& object, vec2 screen);
vec2 LocalToScreen(const Object& object, vec2 point);

} // namespace engine
