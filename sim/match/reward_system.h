#pragma once
#include <memory>

#include "sim/model/core.h"

// The bounty mode: kills give score, and who has most is worth most.
namespace sim::RewardSystem {

void Init(Frame& frame);
void CheckBounty(Frame& frame); // after a kill: whoever reached the next threshold becomes a target

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::RewardSystem
