#pragma once
#include "engine/ui/graphic.h"

namespace engine {

// Clips its children to its rectangle, to rounded corners or to the shape of a picture. Outside its rectangle, the
// children receive no presses.
struct Mask : Graphic {
    float radius = 0;
    std::string picture;   // a sprite with a texture; empty: only the rectangle clips
    float threshold = 0;   // alpha below which the picture hides everything
    vec2 PictureOffset{0}; // scrolls the picture, as a fraction of its size; it repeats
    Clip Area() const;
    void Below(DrawState& state) override { state.Mask = Cut(state); }

  protected:
    Clip Cut(const DrawState& state) const;
};

} // namespace engine
