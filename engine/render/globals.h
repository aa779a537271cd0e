#pragma once
#include <span>
#include <string>

#include "engine/render/property.h"

// The values that all shaders may read, in one uniform buffer: each has a place there by its name. To add one, name it
// in globals.cpp.
namespace engine {

struct GlobalValue {
    const char* Name;
    int Vectors; // 4: a matrix; more: a list
};
std::span<const GlobalValue> GlobalValues();
int GlobalPlace(PropertyId id); // in vectors; -1: not in the buffer
int GlobalSize();               // in vectors
std::string GlobalBlock();      // as shaders declare it

namespace GlobalIds {
extern const PropertyId ViewProjection, InverseViewProjection, ShadowViewProjection, Eye, Time, OutlineWidth, InSight,
    Fog, FogRange, DamageCircle, ShadowMap, Joints, ViewRight, ViewUp, Sun, SunColor, MainTexture;
}

} // namespace engine
