#pragma once
#include "sim/model/core.h"

// Brings an ability's layers back, and works out each tick whether it can be cast.
namespace sim::AbilityThreadSystem {

bool CheckSpell(ThreadFrameView frame, EntityHandle entity); // whether a cast may start now
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::AbilityThreadSystem
