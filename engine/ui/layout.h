#pragma once
#include <span>

#include "engine/scene/guard.h"
#include "engine/ui/graphic.h"

// How rectangles get their places: from the outermost object inwards, each within its parent. For the room's own files.
namespace engine {

inline bool Shows(const Object& object) { return object.IsActive() && object.Rect && object.Rect->Visible; }
inline bool ShowsInScene(const Object& object) { // and all above it
    return Shows(object) && (!object.Parent() || ShowsInScene(*object.Parent()));
}

template <class Fn>
void EachGraphic(const Object& object, Fn&& call) {
    for (Component* component : object.Components())
        if (component->IsEnabled() && component->Class().IsA(ClassOf<Graphic>))
            Guarded(component->Class().Name, [&] { call(static_cast<Graphic&>(*component)); });
}

// Its size without what its anchors add. A size of 0 means: as large as what is in it.
vec2 WishedSize(const Object& object, float width = 0);
void PlaceChildren(Object& object); // and all below
void PlaceRoot(Object& root);       // one without a rectangle around it, on the whole canvas

inline float StepSeconds = 0; // of this frame's layout, for what eases

struct InterfaceLayer { // a canvas as it was drawn last
    Ref<Object> Root;
    int Order;
    float Alpha;
};
std::span<const InterfaceLayer> InterfaceLayers(); // from the lowest to the topmost

} // namespace engine
