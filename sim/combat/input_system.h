#pragma once
#include "sim/model/core.h"

// Turns each character's input of the tick into where it goes, aims and looks.
namespace sim::InputSystem {

// A stick or direction counts as given when it is longer than this.
constexpr FixedNum PositiveThreshold = FixedNum::FromRaw(65);
inline bool IsGiven(FixedVector2 direction) { return direction.Length() > PositiveThreshold; }

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::InputSystem
