#pragma once
#include <cstdint>

// Trigonometry shared by angles and rotations. Turns are in units of 1 / 2^48 of the full circle, so that its eighths
// are exact.
namespace lockstep::detail {

struct SinCos {
    int64_t Sin, Cos; // Q30
};
// Sine and cosine of half an angle, for quaternions; exact at multiples of 90 degrees. degrees: raw value of a
// FixedNum.
SinCos HalfAngle(int64_t degrees);

constexpr int64_t FullTurn = int64_t(1) << 48;
int64_t TurnOf(int64_t y, int64_t x); // angle of (x, y): -FullTurn / 2 to FullTurn / 2; 0 for (0, 0)
constexpr int64_t TurnToDegrees(int64_t turn) { return (turn * 360 + (int64_t(1) << 31)) >> 32; } // raw FixedNum
// Returns the raw value of a FixedNum.
int64_t TurnToRadians(int64_t turn);

} // namespace lockstep::detail
