#pragma once
#include <memory>

#include "sim/model/core.h"

// The shrinking safe zone. In each stage it waits, then shrinks to a smaller circle inside; characters outside take
// damage. Its entity also holds the records of the game modes and entities with delayed creation. For air drops see
// poison_circle_system_drops.h.
namespace sim {

struct PoisonCircle;

namespace PoisonCircleSystem {

void InitPoisonCircle(Frame& frame);   // creates the entity if it doesn't exist
void UpdatePoisonCircle(Frame& frame); // starts stage 0 when the game starts
void CreateNewPoisonCircle(Frame& frame, EntityHandle entity, int32_t index);
void CheckCreateEntity(Frame& frame, PoisonCircle& circle); // creates the entities that are due in this tick
// Starts the shrinking of the current stage in `ticks` from now; isLonger: delays it by `ticks` instead.
void SetWaiting(Frame& frame, int32_t ticks, bool isLonger = false);

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace PoisonCircleSystem
} // namespace sim
