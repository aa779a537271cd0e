#pragma once
#include "sim/model/core.h"

// Steps of the match driver: air drops land, loot boxes open for who stands beside them.
namespace sim::MainSystem {

void CheckFallProps(Frame& frame);
void CheckPropBoxes(Frame& frame);

} // namespace sim::MainSystem
