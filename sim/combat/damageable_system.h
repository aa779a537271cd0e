#pragma once
#include "sim/model/core.h"

// Regenerates reply health, and counts down invincibility.
namespace sim::DamageableSystem {

void UpdateNextReplyHealthTick(ThreadFrameView frame, EntityHandle entity); // delays the regeneration, as after damage
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::DamageableSystem
