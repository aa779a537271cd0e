#pragma once
#include "sim/model/core.h"

// Steers missiles and determines what stops them.
namespace sim {

struct Missile;

namespace MissileThreadSystem {

// The nearest enemy that the entity's team can see, within the distance on the ground.
EntityHandle GetTarget(ThreadFrameView frame, EntityHandle entity, FixedNum distance);
EntityHandle CheckTarget(ThreadFrameView frame, const Missile& missile); // returns its target, or none if that is lost
void CheckRange(ThreadFrameView frame, EntityHandle entity, Missile& missile);
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace MissileThreadSystem
} // namespace sim
