#pragma once
#include "lockstep/math/fixed.h"

// Vectors of FixedNum. A FixedVector2 for a position on the ground has the world's X and Z.
namespace lockstep {

struct FixedVector2 {
    FixedNum X, Y;

    constexpr bool operator==(const FixedVector2&) const = default;
    constexpr FixedVector2 operator-() const { return {-X, -Y}; }
    friend constexpr FixedVector2 operator+(FixedVector2 a, FixedVector2 b) { return {a.X + b.X, a.Y + b.Y}; }
    friend constexpr FixedVector2 operator-(FixedVector2 a, FixedVector2 b) { return {a.X - b.X, a.Y - b.Y}; }
    friend constexpr FixedVector2 operator*(FixedVector2 a, FixedNum s) { return {a.X * s, a.Y * s}; }
    friend constexpr FixedVector2 operator/(FixedVector2 a, FixedNum s) { return {a.X / s, a.Y / s}; }
    constexpr FixedVector2& operator+=(FixedVector2 b) { return *this = *this + b; }
    constexpr FixedVector2& operator-=(FixedVector2 b) { return *this = *this - b; }
    constexpr FixedVector2& operator*=(FixedNum s) { return *this = *this * s; }

    static constexpr FixedVector2 Zero() { return {}; }
    static constexpr FixedVector2 MaxValue() { return {FixedNum::Max(), FixedNum::Max()}; }

    FixedNum Length() const; // each square is rounded down before the sum
    constexpr FixedNum SqrLength() const { return X * X + Y * Y; }
    FixedVector2 Normalized() const; // zero for zero
};

struct FixedVector3 {
    FixedNum X, Y, Z;

    constexpr bool operator==(const FixedVector3&) const = default;
    constexpr FixedVector3 operator-() const { return {-X, -Y, -Z}; }
    friend constexpr FixedVector3 operator+(FixedVector3 a, FixedVector3 b) {
        return {a.X + b.X, a.Y + b.Y, a.Z + b.Z};
    }
    friend constexpr FixedVector3 operator-(FixedVector3 a, FixedVector3 b) {
        return {a.X - b.X, a.Y - b.Y, a.Z - b.Z};
    }
    friend constexpr FixedVector3 operator*(FixedVector3 a, FixedNum s) { return {a.X * s, a.Y * s, a.Z * s}; }
    friend constexpr FixedVector3 operator/(FixedVector3 a, FixedNum s) { return {a.X / s, a.Y / s, a.Z / s}; }
    constexpr FixedVector3& operator+=(FixedVector3 b) { return *this = *this + b; }
    constexpr FixedVector3& operator-=(FixedVector3 b) { return *this = *this - b; }
    constexpr FixedVector3& operator*=(FixedNum s) { return *this = *this * s; }

    static constexpr FixedVector3 Zero() { return {}; }
    static constexpr FixedVector3 One() { return {1, 1, 1}; }
    static constexpr FixedVector3 Up() { return {0, 1, 0}; }
    static constexpr FixedVector3 Forward() { return {0, 0, 1}; }
    // Used for positions that aren't set.
    static constexpr FixedVector3 MaxValue() { return {FixedNum::Max(), FixedNum::Max(), FixedNum::Max()}; }
    static constexpr FixedVector3 MinValue() { return {FixedNum::Min(), FixedNum::Min(), FixedNum::Min()}; }

    FixedNum Length() const;
    constexpr FixedNum SqrLength() const { return X * X + Y * Y + Z * Z; }
    FixedVector3 Normalized() const;
    constexpr FixedVector2 XZ() const { return {X, Z}; }
};
constexpr FixedVector3 FromXZ(FixedVector2 ground, FixedNum y = {}) { return {ground.X, y, ground.Y}; }

constexpr FixedNum Dot(FixedVector2 a, FixedVector2 b) { return a.X * b.X + a.Y * b.Y; }
constexpr FixedNum Dot(FixedVector3 a, FixedVector3 b) { return a.X * b.X + a.Y * b.Y + a.Z * b.Z; }
constexpr FixedVector3 Cross(FixedVector3 a, FixedVector3 b) {
    return {a.Y * b.Z - a.Z * b.Y, a.Z * b.X - a.X * b.Z, a.X * b.Y - a.Y * b.X};
}
constexpr FixedVector2 Lerp(FixedVector2 a, FixedVector2 b, FixedNum t) {
    return {Lerp(a.X, b.X, t), Lerp(a.Y, b.Y, t)};
}
constexpr FixedVector3 Lerp(FixedVector3 a, FixedVector3 b, FixedNum t) {
    return {Lerp(a.X, b.X, t), Lerp(a.Y, b.Y, t), Lerp(a.Z, b.Z, t)};
}
inline FixedNum Distance(FixedVector2 a, FixedVector2 b) { return (a - b).Length(); }
inline FixedNum Distance(FixedVector3 a, FixedVector3 b) { return (a - b).Length(); }

std::string ToText(FixedVector2 value); // "(1.5, 2)"
std::string ToText(FixedVector3 value);
int32_t HashValue(FixedVector2 value);
int32_t HashValue(FixedVector3 value);

} // namespace lockstep
