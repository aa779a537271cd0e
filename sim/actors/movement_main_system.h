#pragma once
#include <memory>

#include "sim/model/core.h"

// Running, standing still, and being moved by others: a knock-back bans all actions while it lasts, a forced move none.
// Neither starts during the other. An entity without a Movable can't be moved: false, 0 or nothing happens. Simulation
// thread only.
namespace sim::MovementMainSystem {

// Directions on the ground. Ticks 0: the table's. A zero direction: backwards.
bool Repel(Frame& frame, EntityHandle entity, FixedVector2 direction, FixedNum force, int32_t ticks);
// Returns its last tick. A zero direction: where the stick points, else ahead.
int32_t ForcedMove(Frame& frame, EntityHandle entity, FixedVector2 direction, FixedNum speed, int32_t ticks,
                   FixedNum acceleration);
void StopForcedMove(Frame& frame, EntityHandle entity);
int32_t ChangeCanBeingRepel(Frame& frame, EntityHandle entity, int32_t delta); // above 0: can't be knocked back
bool ChangeOnlyMoveFace(Frame& frame, EntityHandle entity, bool isOnly);       // faces where it goes, not where it aims

bool CanRunning(ThreadFrameView frame, EntityHandle entity); // now
void ResetStillnessTick(Frame& frame, EntityHandle entity);  // it stood still, and does no more

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::MovementMainSystem
