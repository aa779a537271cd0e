#pragma once
#include "sim/model/enums.h"
#include "sim/model/record.h"

namespace sim {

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
};

} // namespace sim
