#pragma once
#include <memory>

#include "lockstep/frame/collections.h"
#include "sim/model/core.h"

// Grasslands, which hide characters inside them. Some are temporary; smoke is a grassland created during the match.
namespace sim {

struct SmokeGrass;
struct TempGrasslandC;

namespace InteractionSystem {

void InitTempGrassland(Frame& frame);                     // registers the temporary grasslands of the map
int32_t CreateSmokeGrass(Frame& frame, SmokeGrass smoke); // returns the new grassland id
bool ShowGrassland(ThreadFrameView frame, int32_t id);    // whether views show the grassland
bool IsTempGrasslandInvalid(ThreadFrameView frame, FrameDictionary<int32_t, TempGrasslandC> grasslands, int32_t id);

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace InteractionSystem
} // namespace sim
