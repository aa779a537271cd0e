#pragma once
#include "engine/ui/graphic.h"

namespace engine {

// Cuts what is below to its rectangle, or to a rounder one. Presses outside don't reach it either.
struct Mask : Graphic {
    float radius = 0;
    Clip Area() const;
    void Below(DrawState& state) override { state.Mask = Intersect(state.Mask, Area()); }
};

} // namespace engine
