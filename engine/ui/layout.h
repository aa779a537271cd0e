#pragma once
#include <span>

#include "engine/scene/guard.h"
#include "engine/ui/graphic.h"

// The layout pass: computes rectangles from the root down, each relative to its parent. Private to this folder.
namespace engine {

inline bool Shows(const Object& object) { return object.IsActive() && object.Rect && object.Rect->Visible; }
inline bool ShowsInScene(const Object& object) { // includes all its ancestors
    return Shows(object) && (!object.Parent() || ShowsInScene(*object.Parent()));
}

template <class Fn>
void EachGraphic(const Object& object, Fn&& call) {
    for (Component* component : object.Components())
        if (component->IsEnabled() && component->Class().IsA(ClassOf<Graphic>))
            Guarded(component->Class().Name, [&] { call(static_cast<Graphic&>(*component)); });
}

// The size without the distance between the anchors: SizeDelta, or the preferred size of the contents where it is 0.
vec2 DesiredSize(const Object& object, float width = 0);
void PlaceChildren(Object& object); // recursively
void PlaceRoot(Object& root);       // for objects without a parent rectangle: relative to the whole canvas

inline float StepSeconds = 0; // duration of this frame, for animations during the layout

struct InterfaceLayer { // a canvas as last drawn
    Ref<Object> Root;
    int Order;
    float Alpha;
};
std::span<const InterfaceLayer> InterfaceLayers(); // in drawing order, the topmost last

} // namespace engine
