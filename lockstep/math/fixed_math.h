#pragma once
#include "lockstep/math/quaternion.h"
#include "lockstep/math/vector.h"

// Square roots, trigonometry and angles in fixed point. Angles are in degrees unless radians are mentioned.
namespace lockstep::FixedMath {

constexpr FixedNum Pi() { return FixedNum::FromRaw(205887); }
constexpr FixedNum DegToRad() { return FixedNum::FromRaw(1143); }
constexpr FixedNum RadToDeg() { return FixedNum::FromRaw(3754936); }

FixedNum Sqrt(FixedNum value);    // rounded down; 0 for negative values
uint64_t SqrtRaw(uint64_t value); // integer square root, rounded down
// Computed from tables, precise for every raw value.
FixedNum Sin(FixedNum radians);
FixedNum Cos(FixedNum radians);
FixedNum Asin(FixedNum value);          // radians; FixedNum::Min() for values outside -1..1
FixedNum Acos(FixedNum value);          // radians; FixedNum::Min() for values outside -1..1
FixedNum Atan2(FixedNum y, FixedNum x); // radians, from -Pi to Pi

// 0..180 degrees; exactly 0 and 180 when parallel; 0 when either is zero.
FixedNum Angle(FixedVector2 a, FixedVector2 b);
FixedNum Angle(FixedVector3 a, FixedVector3 b);
FixedNum SignedAngle(FixedVector2 from, FixedVector2 to); // positive: counter-clockwise
FixedVector2 Rotate(FixedVector2 v, FixedNum radians);    // positive: counter-clockwise

} // namespace lockstep::FixedMath
