#pragma once
#include "lockstep/math/vector.h"

// A rotation. Up is Y, forward is Z. All components zero means "not set" and rotates nothing.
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

// Spherical interpolation from a to b the shorter way round; t isn't clamped.
FixedQuaternion Slerp(const FixedQuaternion& a, const FixedQuaternion& b, FixedNum t);

std::string ToText(const FixedQuaternion& value);
int32_t HashValue(const FixedQuaternion& value);

} // namespace lockstep
