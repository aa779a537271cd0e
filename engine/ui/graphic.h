#pragma once
#include "engine/scene/object.h"
#include "engine/ui/painter.h"

// The interface is made of scene objects with a Rect, and of components that paint, place and take presses. Everything
// is laid out and listed anew in each frame, so fields are plain and may be set at any time:
//     timer->text = "1:42"; bar->fillAmount = 0.4f;
namespace engine {
using MaterialPtr = std::shared_ptr<Material>;

struct DrawState { // of a branch: what a component changes counts for what comes after it
    Painter& Paint;
    Clip Mask;
    float Alpha = 1;
};

struct Graphic : Component {
    bool raycastTarget = false; // presses stop here, even if nothing takes them; what only shows lets them pass
    MaterialPtr Material;       // its own way of being drawn; null: as usual

    // In each frame, in this order, from the outermost object to the innermost:
    virtual void Adapt() {}           // may change its own rectangle, before that is placed
    virtual void Arrange() {}         // may place the children, just before they are
    virtual void Enter(DrawState&) {} // changes how its object and all below it are drawn
    virtual void Draw(DrawState&) {}
    virtual void Below(DrawState&) {} // changes how the children are drawn
    // What it would like to be. A rectangle whose size is 0 gets the largest wish of its graphics, along axes on which
    // its anchors don't stretch it. The width is what it will have; 0: as it likes.
    virtual vec2 Preferred(float /*width*/) { return vec2(0); }

    virtual float ShownScale() const { return 1; } // of its object, beside the object's own

    engine::Rect& Area() const { return *Owner().Rect; }
};

} // namespace engine
