#pragma once
#include "lockstep/math/vector.h"

// A rotation. Up is Y, forward is Z. All components zero is a legal value that means "no rotation stored".
namespace lockstep {

struct FixedQuaternion {
    FixedNum X, Y, Z, W;

    constexpr bool operator==(const FixedQuaternion&) const = default;
    static constexpr FixedQuaternion Identity() { return {0, 0, 0, 1}; }
    static FixedQuaternion AngleAxis(FixedNum degrees, FixedVector3 axis);
    static FixedQuaternion Euler(FixedVector3 degrees);          // about Z, then X, then Y
    static FixedQuaternion LookRotation(FixedVector3 direction); // identity for zero
    static FixedQuaternion LookRotation(FixedVector2 ground) { return LookRotation(FromXZ(ground)); }

    constexpr FixedQuaternion Conjugate() const { return {-X, -Y, -Z, W}; }
    FixedVector3 EulerAngles() const; // degrees, each from 0 up to 360
    FixedVector3 Forward() const;     // *this * (0, 0, 1)
    friend FixedQuaternion operator*(const FixedQuaternion& a, const FixedQuaternion& b);
    friend FixedVector3 operator*(const FixedQuaternion& rotation, FixedVector3 v);
};

// The rotation t of the way from a to b, the shorter way round; t is not held to 0..1.
FixedQuaternion Slerp(const FixedQuaternion& a, const FixedQuaternion& b, FixedNum t);

std::string ToText(const FixedQuaternion& value);
int32_t HashValue(const FixedQuaternion& value);

} // namespace lockstep
