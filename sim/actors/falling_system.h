#pragma once
#include <memory>

#include "sim/model/core.h"

// Drops props around an entity, when its Falling component requests it or when the entity is removed.
namespace sim {

struct Falling;

namespace FallingSystem {
void FallingProps(Frame& frame, EntityHandle entity, Falling& falling);
std::unique_ptr<lockstep::SystemBase> Create();
} // namespace FallingSystem

} // namespace sim
