#pragma once
#include "sim/model/core.h"

// Reply health grows back by itself, and invincibility runs out.
namespace sim::DamageableSystem {

void UpdateNextReplyHealthTick(ThreadFrameView frame, EntityHandle entity); // harm and the like put growing back off
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::DamageableSystem
