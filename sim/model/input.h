#pragma once
#include <span>
#include <vector>

#include "common/enum_names.h"
#include "sim/model/record.h"

namespace sim {

// What the attack control triggers.
enum class InputType : int32_t { Invalid, Attack, Prop, Ability };
ENUM_NAMES(InputType, Invalid, Attack, Prop, Ability)

// Digital buttons, required by the framework's input interface. The game defines none.
enum class InputButtons : int32_t {};
namespace InputButtons_ext {
constexpr bool IsFlagSet(int32_t value, int32_t flag) { return (value & flag) == flag; }
constexpr int32_t SetFlag(int32_t value, int32_t flag) { return value | flag; }
constexpr int32_t ClearFlag(int32_t value, int32_t flag) { return value & ~flag; }
} // namespace InputButtons_ext

// Limits a direction received from another peer to a length that can be squared without overflow. The direction itself
// is kept.
FixedVector2 Bounded(FixedVector2 direction);

// A player's input for one tick: attack control and both sticks.
struct Input {
    InputType Type{};
    FixedVector2 ADirection; // aim direction; zero: not aiming
    FixedVector2 MDirection; // move direction; zero: standing
    RECORD(Input, 389, Type, ADirection, MDirection)

    static constexpr int MAX_COUNT = 22;
    FixedVector2 AttackDirection() const { return ADirection; }
    void SetAttackDirection(FixedVector2 v) { ADirection = v; }
    FixedVector2 MoveDirection() const { return MDirection; }
    void SetMoveDirection(FixedVector2 v) { MDirection = v; }
    bool IsDown(InputButtons) const { return false; }
    bool WasPressed(InputButtons) const { return false; }

    // Wire format, 36 bytes. Empty data read as an all-zero input.
    std::vector<std::byte> ToByteArray() const;
    static Input FromByteArray(std::span<const std::byte> data);
};

} // namespace sim
