#pragma once
#include <memory>

#include "sim/model/core.h"

// Discarding, and the tactical prop in hand: a check takes the command and the aim, the use follows in the throwing
// state.
namespace sim::KnapsackSystem {

void CheckAndDiscardProp(Frame& frame, EntityHandle entity);
bool CheckAndUseTacticalProp(Frame& frame, EntityHandle entity);
bool CheckUseTacticalProp(ThreadFrameView frame, EntityHandle entity, FixedVector2& direction); // corrects it
int32_t UseTacticalProp(Frame& frame, EntityHandle entity); // ticks that it keeps busy

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::KnapsackSystem
