#pragma once
#include <memory>

#include "lockstep/frame/collections.h"
#include "sim/model/core.h"

// Grass that hides who stands in it. Some of it is there only for a time; smoke is such grass, made in the match.
namespace sim {

struct SmokeGrass;
struct TempGrasslandC;

namespace InteractionSystem {

void InitTempGrassland(Frame& frame);                     // those that the map will show
int32_t CreateSmokeGrass(Frame& frame, SmokeGrass smoke); // its new grassland id
bool ShowGrassland(ThreadFrameView frame, int32_t id);    // for the views
bool IsTempGrasslandInvalid(ThreadFrameView frame, FrameDictionary<int32_t, TempGrasslandC> grasslands, int32_t id);

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace InteractionSystem
} // namespace sim
