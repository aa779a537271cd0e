#pragma once
#include <memory>

#include "sim/model/core.h"

// Discarding props and using tactical props. CheckAndUseTacticalProp accepts the player's command and stores the aim;
// UseTacticalProp follows in the Throwing state.
namespace sim::KnapsackSystem {

void CheckAndDiscardProp(Frame& frame, EntityHandle entity);
bool CheckAndUseTacticalProp(Frame& frame, EntityHandle entity);
bool CheckUseTacticalProp(ThreadFrameView frame, EntityHandle entity, FixedVector2& direction); // corrects direction
int32_t UseTacticalProp(Frame& frame, EntityHandle entity); // returns how long the throwing state lasts, in ticks

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::KnapsackSystem
