#pragma once
#include "sim/model/core.h"

// Steps of the match driver: landing air drops and opening loot boxes.
namespace sim::MainSystem {

void CheckFallProps(Frame& frame);
void CheckPropBoxes(Frame& frame);

} // namespace sim::MainSystem
