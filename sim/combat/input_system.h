#pragma once
#include "sim/model/core.h"

// Applies each character's input of the tick to its movement, aim and facing.
namespace sim {
enum class InputType : int32_t;
}
namespace sim::InputSystem {

// Shorter stick inputs and directions count as none.
constexpr FixedNum PositiveThreshold = FixedNum(1) / 1000;
inline bool IsGiven(FixedVector2 direction) { return direction.Length() > PositiveThreshold; }

// Applies the player's attack stick, as far as the character's state allows. Returns the resulting aim.
FixedVector2 Aim(Frame& frame, EntityHandle entity, InputType type, FixedVector2 direction);

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::InputSystem
