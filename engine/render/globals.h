#pragma once
#include <string>

#include "engine/render/property.h"

// The values that all shaders may read, in one uniform buffer: each has a place there by its name. To add one, name it
// in globals.cpp.
namespace engine {

int GlobalPlace(PropertyId id); // in vectors; -1: not in the buffer
int GlobalSize();               // in vectors
std::string GlobalBlock();      // as shaders declare it

namespace GlobalIds {
extern const PropertyId ViewProjection, InverseViewProjection, ShadowViewProjection, Eye, Time, OutlineWidth, InSight,
    Fog, FogRange, DamageCircle, ShadowMap, Joints, ViewRight, ViewUp, Sun, SunColor, MainTexture;
}

} // namespace engine
