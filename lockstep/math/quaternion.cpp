#include "lockstep/math/quaternion.h"

#include "lockstep/math/root.h"
#include "lockstep/math/trig.h"

namespace lockstep {

namespace {

using detail::HalfAngle;
using detail::SinCos;

constexpr int64_t One = int64_t(1) << 30;

int64_t Multiply(int64_t a, int64_t b) { return (a * b + One / 2) >> 30; }
FixedNum Round(int64_t value) { return FixedNum::FromRaw((value + (1 << 13)) >> 14); } // from 30 bits behind the point

// The sine and cosine of half the angle of the direction (y, x), which is at most a half turn; {0, 1} for zero.
SinCos HalfOf(int64_t y, int64_t x) {
    if (y == 0) return x < 0 ? SinCos{One, 0} : SinCos{0, One};
    detail::FitTo31Bits(x, y);
    uint64_t height = detail::Magnitude(y), width = detail::Magnitude(x);
    uint64_t length = detail::Root(height * height + width * width);
    // (length + x, y) points along half the angle; for x < 0 the same, written without a difference of near values.
    uint64_t along = x < 0 ? height : length + width, across = x < 0 ? length + width : height;
    along >>= 2, across >>= 2;
    uint64_t size = detail::Root(along * along + across * across);
    if (size == 0) return {0, One};
    auto sin = int64_t((across << 30) / size), cos = int64_t((along << 30) / size);
    return {y < 0 ? -sin : sin, cos};
}

struct Matrix {
    int64_t M[3][3]; // 30 bits behind the point
};

// Exact in its angles whatever the quaternion's length; no rotation for zero.
Matrix ToMatrix(const FixedQuaternion& q) {
    int64_t x = q.X.Raw, y = q.Y.Raw, z = q.Z.Raw, w = q.W.Raw;
    uint64_t all = detail::Magnitude(x) | detail::Magnitude(y) | detail::Magnitude(z) | detail::Magnitude(w);
    if (all == 0) return {{{One, 0, 0}, {0, One, 0}, {0, 0, One}}};
    // Unit quaternions have 15 to 17 bits; others are brought there.
    int spare = std::countl_zero(all) - 47;
    if (spare < 0) x >>= -spare, y >>= -spare, z >>= -spare, w >>= -spare;
    if (spare > 2) x <<= spare, y <<= spare, z <<= spare, w <<= spare;
    uint64_t inverse = (uint64_t(1) << 63) / uint64_t(x * x + y * y + z * z + w * w);
    auto part = [inverse](int64_t v) { return int64_t(((__int128)v * int64_t(inverse) + (int64_t(1) << 32)) >> 33); };
    return {{{part(w * w + x * x - y * y - z * z), part(2 * (x * y - w * z)), part(2 * (x * z + w * y))},
             {part(2 * (x * y + w * z)), part(w * w - x * x + y * y - z * z), part(2 * (y * z - w * x))},
             {part(2 * (x * z - w * y)), part(2 * (y * z + w * x)), part(w * w - x * x - y * y + z * z)}}};
}

FixedQuaternion Turn(SinCos x, SinCos y) { // about X, then Y
    return {Round(Multiply(y.Cos, x.Sin)), Round(Multiply(y.Sin, x.Cos)), Round(-Multiply(y.Sin, x.Sin)),
            Round(Multiply(y.Cos, x.Cos))};
}

} // namespace

FixedQuaternion FixedQuaternion::AngleAxis(FixedNum degrees, FixedVector3 axis) {
    SinCos half = HalfAngle(degrees.Raw);
    axis = axis.Normalized();
    if (axis == FixedVector3::Zero()) return Identity();
    auto part = [&half](FixedNum v) { return FixedNum::FromRaw((v.Raw * half.Sin + One / 2) >> 30); };
    return {part(axis.X), part(axis.Y), part(axis.Z), Round(half.Cos)};
}

FixedQuaternion FixedQuaternion::Euler(FixedVector3 degrees) {
    SinCos x = HalfAngle(degrees.X.Raw), y = HalfAngle(degrees.Y.Raw), z = HalfAngle(degrees.Z.Raw);
    int64_t ss = Multiply(y.Sin, x.Sin), sc = Multiply(y.Sin, x.Cos), cs = Multiply(y.Cos, x.Sin),
            cc = Multiply(y.Cos, x.Cos);
    return {Round(Multiply(cs, z.Cos) + Multiply(sc, z.Sin)), Round(Multiply(sc, z.Cos) - Multiply(cs, z.Sin)),
            Round(Multiply(cc, z.Sin) - Multiply(ss, z.Cos)), Round(Multiply(cc, z.Cos) + Multiply(ss, z.Sin))};
}

FixedQuaternion FixedQuaternion::LookRotation(FixedVector3 direction) {
    if (direction == FixedVector3::Zero()) return Identity();
    SinCos yaw = HalfOf(direction.X.Raw, direction.Z.Raw);
    if (direction.Y == 0) return {0, Round(yaw.Sin), 0, Round(yaw.Cos)};
    // Forward is Z, so looking up is a negative turn about X.
    int64_t x = direction.X.Raw, y = direction.Y.Raw, z = direction.Z.Raw;
    detail::FitTo31Bits(x, y, z);
    return Turn(HalfOf(-y, int64_t(detail::Root(uint64_t(x * x + z * z)))), yaw);
}

FixedVector3 FixedQuaternion::EulerAngles() const {
    Matrix m = ToMatrix(*this);
    auto degrees = [](int64_t y, int64_t x) {
        int64_t raw = detail::TurnToDegrees(detail::TurnOf(y, x));
        return FixedNum::FromRaw(raw < 0 ? raw + (360 << 16) : raw);
    };
    int64_t fx = m.M[0][2], fy = m.M[1][2], fz = m.M[2][2];
    auto ground = int64_t(detail::Root(uint64_t(fx * fx + fz * fz)));
    FixedNum x = degrees(-fy, ground);
    // Straight up or down, Y and Z turn about the same line: all of it goes to Y.
    if (ground < One >> 14) return {x, degrees(-m.M[2][0], m.M[0][0]), 0};
    return {x, degrees(fx, fz), degrees(m.M[1][0], m.M[1][1])};
}

FixedVector3 FixedQuaternion::Forward() const {
    Matrix m = ToMatrix(*this);
    return {Round(m.M[0][2]), Round(m.M[1][2]), Round(m.M[2][2])};
}

FixedQuaternion operator*(const FixedQuaternion& a, const FixedQuaternion& b) {
    // Rounded once, after the sum.
    auto sum = [](FixedNum p, FixedNum q, FixedNum r, FixedNum s, FixedNum t, FixedNum u, FixedNum v, FixedNum w) {
        return FixedNum::FromRaw((p.Raw * q.Raw + r.Raw * s.Raw + t.Raw * u.Raw + v.Raw * w.Raw + (1 << 15)) >> 16);
    };
    return {sum(a.W, b.X, a.X, b.W, a.Y, b.Z, -a.Z, b.Y), sum(a.W, b.Y, a.Y, b.W, a.Z, b.X, -a.X, b.Z),
            sum(a.W, b.Z, a.Z, b.W, a.X, b.Y, -a.Y, b.X), sum(a.W, b.W, -a.X, b.X, -a.Y, b.Y, -a.Z, b.Z)};
}

FixedVector3 operator*(const FixedQuaternion& rotation, FixedVector3 v) {
    Matrix m = ToMatrix(rotation);
    auto row = [&](int i) {
        __int128 sum = (__int128)m.M[i][0] * v.X.Raw + (__int128)m.M[i][1] * v.Y.Raw + (__int128)m.M[i][2] * v.Z.Raw;
        return FixedNum::FromRaw(int64_t((sum + One / 2) >> 30));
    };
    return {row(0), row(1), row(2)};
}

std::string ToText(const FixedQuaternion& value) {
    return "(" + ToText(value.X) + ", " + ToText(value.Y) + ", " + ToText(value.Z) + ", " + ToText(value.W) + ")";
}

int32_t HashValue(const FixedQuaternion& value) {
    return int32_t(uint32_t(HashValue(FixedVector3{value.X, value.Y, value.Z})) * 31 + uint32_t(HashValue(value.W)));
}

} // namespace lockstep
