#pragma once
#include <string>

#include "engine/render/property.h"

// Values that all shaders can read, in one uniform buffer, addressed by name. To add one, list it in globals.cpp.
namespace engine {

int GlobalPlace(PropertyId id); // offset in vec4; -1: not in the buffer
int GlobalSize();               // in vec4
std::string GlobalBlock();      // the GLSL declaration of the buffer

namespace GlobalIds {
extern const PropertyId ViewProjection, InverseViewProjection, ShadowViewProjection, Eye, Time, OutlineWidth, InSight,
    Fog, FogRange, DamageCircle, ShadowMap, Joints, ViewRight, ViewUp, Sun, SunColor, MainTexture;
}

} // namespace engine
