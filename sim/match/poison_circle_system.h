#pragma once
#include <memory>

#include "sim/model/core.h"

// The shrinking safe zone: stage by stage it waits, then shrinks to a smaller circle inside; who is outside takes harm.
// Its entity also carries the modes' records and entities that will be made later. Air drops:
// poison_circle_system_drops.h.
namespace sim {

struct PoisonCircle;

namespace PoisonCircleSystem {

void InitPoisonCircle(Frame& frame);   // makes the entity when there is none
void UpdatePoisonCircle(Frame& frame); // the game starts: stage 0
void CreateNewPoisonCircle(Frame& frame, EntityHandle entity, int32_t index);
void CheckCreateEntity(Frame& frame, PoisonCircle& circle); // makes what is due in this tick
// The running stage shrinks after that many ticks from now; isLonger: that many later than it would.
void SetWaiting(Frame& frame, int32_t ticks, bool isLonger = false);

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace PoisonCircleSystem
} // namespace sim
