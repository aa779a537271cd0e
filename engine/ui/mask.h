#pragma once
#include "engine/ui/graphic.h"

namespace engine {

// Cuts what is below to its rectangle, to a rounder one or to the shape of a picture. Presses outside the rectangle
// don't reach it either.
struct Mask : Graphic {
    float radius = 0;
    std::string picture;   // none: only the rectangle. Boxes and icons have no picture
    float threshold = 0;   // where the picture is thinner, nothing shows
    vec2 PictureOffset{0}; // moves the picture by that part of itself, and repeats it
    Clip Area() const;
    void Below(DrawState& state) override { state.Mask = Cut(state); }

  protected:
    Clip Cut(const DrawState& state) const;
};

} // namespace engine
