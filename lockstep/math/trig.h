#pragma once
#include <cstdint>

// What angles and rotations share. Turns count in 1 / 2^48 of the full circle, so that its eighths are exact.
namespace lockstep::detail {

struct SinCos {
    int64_t Sin, Cos; // 30 bits behind the point
};
// Of half the angle, as rotations need it; exact at whole quarters. `degrees` is the raw value of a FixedNum.
SinCos HalfAngle(int64_t degrees);

constexpr int64_t FullTurn = int64_t(1) << 48;
int64_t TurnOf(int64_t y, int64_t x); // -FullTurn / 2 .. FullTurn / 2; 0 for (0, 0)
constexpr int64_t TurnToDegrees(int64_t turn) { return (turn * 360 + (int64_t(1) << 31)) >> 32; } // raw, rounded
int64_t TurnToRadians(int64_t turn);

} // namespace lockstep::detail
