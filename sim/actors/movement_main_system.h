#pragma once
#include <memory>

#include "sim/model/core.h"

// Running, standing still, knock-back (repel) and forced movement. A knock-back bans the actions of repel_bans.h while
// it lasts, a forced move none; neither starts during the other. For an entity without a Movable, functions do nothing
// and return false or 0. Simulation thread only.
namespace sim::MovementMainSystem {

// Knocks the entity back along the ground. ticks 0: the table's duration; zero direction: backwards.
bool Repel(Frame& frame, EntityHandle entity, FixedVector2 direction, FixedNum force, int32_t ticks);
// Returns the last tick of the movement. Zero direction: that of the movement stick, or else forward.
int32_t ForcedMove(Frame& frame, EntityHandle entity, FixedVector2 direction, FixedNum speed, int32_t ticks,
                   FixedNum acceleration);
void StopForcedMove(Frame& frame, EntityHandle entity);
// Changes a counter. While it is above 0, the entity can't be knocked back.
int32_t ChangeCanBeingRepel(Frame& frame, EntityHandle entity, int32_t delta);
bool ChangeOnlyMoveFace(Frame& frame, EntityHandle entity, bool isOnly); // faces its movement, not its aim

bool CanRunning(ThreadFrameView frame, EntityHandle entity);
void ResetStillnessTick(Frame& frame, EntityHandle entity); // ends standing still

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::MovementMainSystem
