#include "lockstep/math/quaternion.h"

#include "lockstep/math/root.h"
#include "lockstep/math/trig.h"

namespace lockstep {

namespace {

using detail::HalfAngle;
using detail::SinCos;

constexpr int64_t One = int64_t(1) << 30;

int64_t Multiply(int64_t a, int64_t b) { return (a * b + One / 2) >> 30; }
FixedNum Round(int64_t value) { return FixedNum::FromRaw((value + (1 << 13)) >> 14); } // from Q30

// Sine and cosine of half the angle of the direction (y, x), which is at most 180 degrees; {0, 1} for zero.
SinCos HalfOf(int64_t y, int64_t x) {
    if (y == 0) return x < 0 ? SinCos{One, 0} : SinCos{0, One};
    detail::FitTo31Bits(x, y);
    auto length = int64_t(detail::Root(uint64_t(x * x + y * y)));
    // (length + x, y) has half the angle, and so has (|y|, length - x), which avoids cancellation for x < 0. Both
    // consist of the same two values, in either order.
    int64_t high = length + int64_t(detail::Magnitude(x)), low = int64_t(detail::Magnitude(y));
    detail::FitTo31Bits(high, low);
    detail::ToUnit(30, high, low);
    int64_t sine = x < 0 ? high : low, sign = y >> 63;
    return {(sine ^ sign) - sign, x < 0 ? low : high};
}

struct Matrix {
    int64_t M[3][3]; // Q30
};

// The rotation matrix. The quaternion needn't be normalized; zero is no rotation.
Matrix ToMatrix(const FixedQuaternion& q) {
    int64_t x = q.X.Raw, y = q.Y.Raw, z = q.Z.Raw, w = q.W.Raw;
    uint64_t all = detail::Magnitude(x) | detail::Magnitude(y) | detail::Magnitude(z) | detail::Magnitude(w);
    if (all == 0) return {{{One, 0, 0}, {0, One, 0}, {0, 0, One}}};
    // Scales the components to 15 to 17 bits, as unit quaternions have.
    int spare = std::countl_zero(all) - 47;
    if (spare < 0) {
        x >>= -spare;
        y >>= -spare;
        z >>= -spare;
        w >>= -spare;
    }
    if (spare > 2) {
        x <<= spare;
        y <<= spare;
        z <<= spare;
        w <<= spare;
    }
    int64_t square = x * x + y * y + z * z + w * w, over = square - (int64_t(1) << 32);
    // 2^62 / square. Lengths close to 1, the usual case, use a series instead of the division.
    int64_t inverse = detail::Magnitude(over) >> 20 == 0 ? One - ((over - (over * over >> 32) + 2) >> 2)
                                                         : (int64_t(1) << 62) / square;
    auto part = [inverse](int64_t v) { return (v * inverse + (int64_t(1) << 31)) >> 32; };
    return {{{part(w * w + x * x - y * y - z * z), part(2 * (x * y - w * z)), part(2 * (x * z + w * y))},
             {part(2 * (x * y + w * z)), part(w * w - x * x + y * y - z * z), part(2 * (y * z - w * x))},
             {part(2 * (x * z - w * y)), part(2 * (y * z + w * x)), part(w * w - x * x - y * y + z * z)}}};
}

FixedQuaternion Turn(SinCos x, SinCos y) { // a rotation about X, then Y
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
    // Looking straight up or down, Y and Z rotate about the same axis (gimbal lock): Y gets the whole angle.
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
    auto rotate = [&](auto x, auto y, auto z) {
        auto row = [&](int i) {
            return FixedNum::FromRaw(int64_t((m.M[i][0] * x + m.M[i][1] * y + m.M[i][2] * z + One / 2) >> 30));
        };
        return FixedVector3{row(0), row(1), row(2)};
    };
    if ((detail::Magnitude(v.X.Raw) | detail::Magnitude(v.Y.Raw) | detail::Magnitude(v.Z.Raw)) >> 31 == 0)
        return rotate(v.X.Raw, v.Y.Raw, v.Z.Raw);
    return rotate(__int128(v.X.Raw), __int128(v.Y.Raw), __int128(v.Z.Raw));
}

FixedQuaternion Slerp(const FixedQuaternion& a, const FixedQuaternion& b, FixedNum t) {
    FixedQuaternion delta = a.Conjugate() * b;
    if (delta.W < 0) delta = {-delta.X, -delta.Y, -delta.Z, -delta.W};
    int64_t x = delta.X.Raw, y = delta.Y.Raw, z = delta.Z.Raw;
    auto sine = int64_t(detail::Root(uint64_t(x * x + y * y + z * z)));
    FixedNum degrees = FixedNum::FromRaw(detail::TurnToDegrees(detail::TurnOf(sine, delta.W.Raw) * 2));
    return a * FixedQuaternion::AngleAxis(degrees * t, {delta.X, delta.Y, delta.Z});
}

std::string ToText(const FixedQuaternion& value) {
    return "(" + ToText(value.X) + ", " + ToText(value.Y) + ", " + ToText(value.Z) + ", " + ToText(value.W) + ")";
}

int32_t HashValue(const FixedQuaternion& value) {
    return int32_t(uint32_t(HashValue(FixedVector3{value.X, value.Y, value.Z})) * 31 + uint32_t(HashValue(value.W)));
}

} // namespace lockstep
