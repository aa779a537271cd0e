#pragma once
#include <memory>

#include "sim/model/core.h"

// The reward mode: kills score points, and the leading players become bounty targets.
namespace sim::RewardSystem {

void Init(Frame& frame);
void CheckBounty(Frame& frame); // after a kill: characters that have reached the next threshold become targets

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::RewardSystem
