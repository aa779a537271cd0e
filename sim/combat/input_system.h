#pragma once
#include "sim/model/core.h"

// Turns each character's input of the tick into where it goes, aims and looks.
namespace sim {
enum class InputType : int32_t;
}
namespace sim::InputSystem {

// A stick or direction counts as given when it is longer than this.
constexpr FixedNum PositiveThreshold = FixedNum::FromRaw(65);
inline bool IsGiven(FixedVector2 direction) { return direction.Length() > PositiveThreshold; }

// Takes what a player does with his attack stick, as far as his character can follow. Returns where that aims.
FixedVector2 Aim(Frame& frame, EntityHandle entity, InputType type, FixedVector2 direction);

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::InputSystem
