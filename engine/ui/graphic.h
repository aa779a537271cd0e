#pragma once
#include "engine/scene/object.h"
#include "engine/ui/painter.h"

// Base of interface components. The interface consists of scene objects with a Rect, and of components that draw,
// arrange children and handle presses. It is laid out and redrawn every frame, so fields can be set at any time:
//     timer->text = "1:42"; bar->fillAmount = 0.4f;
namespace engine {
using MaterialPtr = std::shared_ptr<Material>;

struct DrawState { // inherited by the objects below
    Painter& Paint;
    Clip Mask;
    float Alpha = 1;
};

struct Graphic : Component {
    // Blocks presses even if no component handles them; otherwise they pass to the objects behind.
    bool raycastTarget = false;
    MaterialPtr Material; // custom shader; null: default

    // Called each frame in this order, parents before children:
    virtual void Adapt() {}           // may change its own rectangle, before it is laid out
    virtual void Arrange() {}         // may place the children, before they are laid out
    virtual void Enter(DrawState&) {} // changes how its object and the objects below are drawn
    virtual void Draw(DrawState&) {}
    virtual void Below(DrawState&) {} // changes how only the children are drawn
    // Preferred size for the given width (0: unlimited). If the object's size is 0, it gets the largest preferred size
    // of its graphics, except along axes on which its anchors stretch it.
    virtual vec2 Preferred(float /*width*/) { return vec2(0); }

    virtual float ShownScale() const { return 1; } // scale animation on top of the object's own scale

    engine::Rect& Area() const { return *Owner().Rect; }
};

} // namespace engine
