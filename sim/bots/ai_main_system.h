#pragma once
#include <memory>

#include "sim/model/core.h"

// Runs on the simulation thread what bots decided in worker slices, and tells what sensors found.
namespace sim::AIMainSystem {

// After a bot's ability its path is looked for anew.
void OnAbilityEndEvent(ThreadFrameView frame, EntityHandle entity, bool isInterruptEnd);
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::AIMainSystem
