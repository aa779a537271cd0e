#pragma once
#include <memory>

#include "sim/model/core.h"

// Things that let props fall around them, when told to or when they go.
namespace sim {

struct Falling;

namespace FallingSystem {
void FallingProps(Frame& frame, EntityHandle entity, Falling& falling);
std::unique_ptr<lockstep::SystemBase> Create();
} // namespace FallingSystem

} // namespace sim
