#pragma once
#include "sim/model/core.h"

// Recharges an ability's layers (charges), and determines each tick whether it can be cast.
namespace sim::AbilityThreadSystem {

bool CheckSpell(ThreadFrameView frame, EntityHandle entity); // whether a cast may start now
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::AbilityThreadSystem
