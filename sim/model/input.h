#pragma once
#include <span>
#include <vector>

#include "common/enum_names.h"
#include "sim/model/record.h"

namespace sim {

// What the attack control is used for.
enum class InputType : int32_t { Invalid, Attack, Prop, Ability };
ENUM_NAMES(InputType, Invalid, Attack, Prop, Ability)

// Digital buttons of the input. The game has none.
enum class InputButtons : int32_t {};
namespace InputButtons_ext {
constexpr bool IsFlagSet(int32_t value, int32_t flag) { return (value & flag) == flag; }
constexpr int32_t SetFlag(int32_t value, int32_t flag) { return value | flag; }
constexpr int32_t ClearFlag(int32_t value, int32_t flag) { return value & ~flag; }
} // namespace InputButtons_ext

// A direction as another peer sent it, short enough to be squared. What counts of a long one is where it points.
FixedVector2 Bounded(FixedVector2 direction);

// What one player does in one tick: the attack control and both sticks.
struct Input {
    InputType Type{};
    FixedVector2 ADirection; // aim; zero: not aiming
    FixedVector2 MDirection; // move; zero: standing
    RECORD(Input, 389, Type, ADirection, MDirection)

    static constexpr int MAX_COUNT = 22;
    FixedVector2 AttackDirection() const { return ADirection; }
    void SetAttackDirection(FixedVector2 v) { ADirection = v; }
    FixedVector2 MoveDirection() const { return MDirection; }
    void SetMoveDirection(FixedVector2 v) { MDirection = v; }
    bool IsDown(InputButtons) const { return false; }
    bool WasPressed(InputButtons) const { return false; }

    // As it travels, 36 bytes. No bytes: all zero.
    std::vector<std::byte> ToByteArray() const;
    static Input FromByteArray(std::span<const std::byte> data);
};

} // namespace sim
