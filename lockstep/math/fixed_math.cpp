#include "lockstep/math/fixed_math.h"

#include <utility>

#include "lockstep/math/root.h"
#include "lockstep/math/trig.h"

namespace lockstep {

namespace {

using detail::FitTo31Bits;
using detail::Magnitude;
using Wide = __int128;

constexpr int64_t One62 = int64_t(1) << 62;

constexpr int64_t Multiply62(int64_t a, int64_t b) { return int64_t(((Wide)a * b + One62 / 2) >> 62); }

// Sine and cosine of an angle, in Q62 (62 fractional bits).
struct Direction {
    int64_t Sin, Cos;
};
constexpr Direction Add(Direction a, Direction b) {
    return {Multiply62(a.Sin, b.Cos) + Multiply62(a.Cos, b.Sin), Multiply62(a.Cos, b.Cos) - Multiply62(a.Sin, b.Sin)};
}

// The directions of multiples of an angle. The error grows by about 2^-62 per entry.
template <int N>
constexpr std::array<Direction, N> Directions(Direction step) {
    std::array<Direction, N> table{};
    table[0] = {0, One62};
    for (int i = 1; i < N; ++i) table[i] = Add(table[i - 1], step);
    return table;
}

// The full circle has 411,774 raw units of radians. A table with all of them would take megabytes and miss the cache;
// combining a coarse and a fine angle gives the same correctly rounded results from 20 KB.
constexpr int TurnUnits = 411774;
constexpr int FineBits = 9;
constexpr Direction Unit = {70368744174933, 4611686017890516992}; // sine and cosine of 2^-16
constexpr auto Fine = Directions<(1 << FineBits) + 1>(Unit);
constexpr auto Coarse = Directions<(TurnUnits >> FineBits) + 1>(Fine.back());

// Needs Q124 sums: some sines are within 2^-20 of the middle between two results.
int64_t Round(Wide sum) { return int64_t((sum + (Wide(1) << 107)) >> 108); }

// Turn: atan(i / 256) in units of 2^-48 of a turn. Slope: 1 / (1 + (i / 256)²) in Q30.
struct ArcEntry {
    int64_t Turn, Slope;
};
constexpr int64_t RadiansToTurn = 683565276; // 2^24 * 256 / 2π: from radians in Q40 to 2^-48 of a turn

constexpr auto Arcs = [] {
    std::array<ArcEntry, 257> table{};
    int64_t sum = 0; // radians, Q62
    for (int64_t i = 0; i <= 256; ++i) {
        if (i > 0) {
            // atan(a) - atan(b) = atan((a - b) / (1 + a b)), at most 1/256
            auto x = int64_t(((Wide)One62 * 256) / (65536 + i * (i - 1)));
            int64_t square = Multiply62(x, x), power = x;
            for (int n = 1; n < 12; n += 2, power = Multiply62(power, square)) sum += (n % 4 == 1 ? power : -power) / n;
        }
        constexpr int64_t perTurn = 733972625820500307; // 2^62 / 2π
        table[i] = {int64_t(((Wide)sum * perTurn + (Wide(1) << 75)) >> 76),
                    ((int64_t(1) << 46) + (65536 + i * i) / 2) / (65536 + i * i)};
    }
    return table;
}();
static_assert(Arcs[256].Turn == detail::FullTurn / 8);

// atan(low / high) in units of 2^-48 of a turn, for 0 <= low <= high < 2^32.
int64_t ArcOf(uint64_t low, uint64_t high) {
    auto ratio = int64_t((low << 32) / high);
    int64_t i = (ratio + (1 << 23)) >> 24;
    // Taylor's series around the nearest entry, in u = distance * slope.
    int64_t u = ((ratio - (i << 24)) * Arcs[i].Slope) >> 22;
    int64_t u2 = (u * u) >> 40;
    int64_t u3 = (u2 * u) >> 40;
    int64_t radians = u - ((i * u2) >> 8) + u3 * (3 * i * i - 65536) / (3 * 65536);
    return Arcs[i].Turn + ((radians * RadiansToTurn + (1 << 23)) >> 24);
}

} // namespace

namespace detail {

SinCos HalfAngle(int64_t degrees) {
    constexpr int64_t quarter = 90 * 131072; // 90 degrees in units of the half angle, 2^-17 degrees
    int64_t units = degrees % (4 * quarter);
    if (units < 0) units += 4 * quarter;
    // Q56: the upper bits select the table entries, the lower 40 are interpolated.
    int64_t radians = units % quarter * 9595049034;
    int64_t whole = radians >> 40, rest = (radians & ((int64_t(1) << 40) - 1)) >> 10; // rest: Q46
    Direction d = Add(Coarse[whole >> FineBits], Fine[whole & ((1 << FineBits) - 1)]);
    int64_t sin = (d.Sin + int64_t(((Wide)d.Cos * rest) >> 46) + (int64_t(1) << 31)) >> 32;
    int64_t cos = (d.Cos - int64_t(((Wide)d.Sin * rest) >> 46) + (int64_t(1) << 31)) >> 32;
    switch (units / quarter) {
    case 0:
        return {sin, cos};
    case 1:
        return {cos, -sin};
    case 2:
        return {-sin, -cos};
    default:
        return {-cos, sin};
    }
}

int64_t TurnOf(int64_t y, int64_t x) {
    uint64_t height = Magnitude(y), width = Magnitude(x);
    if ((height | width) == 0) return 0;
    int spare = std::countl_zero(height | width) - 32;
    uint64_t h = spare >= 0 ? height << spare : height >> -spare;
    uint64_t w = spare >= 0 ? width << spare : width >> -spare;
    int64_t turn = h <= w ? ArcOf(h, w) : FullTurn / 4 - ArcOf(w, h);
    if (x < 0) turn = FullTurn / 2 - turn;
    return y < 0 ? -turn : turn;
}

int64_t TurnToRadians(int64_t turn) {
    constexpr int64_t perTurn = 7244019458077122842; // 2π in Q60
    return int64_t(((Wide)turn * perTurn + (Wide(1) << 91)) >> 92);
}

} // namespace detail

namespace FixedMath {

uint64_t SqrtRaw(uint64_t value) { return detail::Root(value); }
FixedNum Sqrt(FixedNum value) { return FixedNum::FromRaw(detail::FixedRoot(value.Raw)); }

FixedNum Sin(FixedNum radians) {
    auto i = uint32_t(Magnitude(radians.Raw) % TurnUnits);
    Direction a = Coarse[i >> FineBits], b = Fine[i & ((1 << FineBits) - 1)];
    int64_t sine = Round((Wide)a.Sin * b.Cos + (Wide)a.Cos * b.Sin);
    return FixedNum::FromRaw(radians.Raw < 0 ? -sine : sine);
}

FixedNum Cos(FixedNum radians) {
    auto i = uint32_t(Magnitude(radians.Raw) % TurnUnits);
    Direction a = Coarse[i >> FineBits], b = Fine[i & ((1 << FineBits) - 1)];
    return FixedNum::FromRaw(Round((Wide)a.Cos * b.Cos - (Wide)a.Sin * b.Sin));
}

namespace {

// asin as a turn, from both legs of a right triangle with hypotenuse 1 (Q31).
int64_t TurnOfSine(int64_t sine) {
    auto other = int64_t(detail::Root(uint64_t((int64_t(1) << 32) - sine * sine) << 30));
    return detail::TurnOf(sine << 15, other);
}

} // namespace

FixedNum Asin(FixedNum value) {
    if (value < -1 || value > 1) return FixedNum::Min();
    return FixedNum::FromRaw(detail::TurnToRadians(TurnOfSine(value.Raw)));
}
FixedNum Acos(FixedNum value) {
    if (value < -1 || value > 1) return FixedNum::Min();
    return FixedNum::FromRaw(detail::TurnToRadians(detail::FullTurn / 4 - TurnOfSine(value.Raw)));
}
FixedNum Atan2(FixedNum y, FixedNum x) {
    return FixedNum::FromRaw(detail::TurnToRadians(detail::TurnOf(y.Raw, x.Raw)));
}

FixedNum SignedAngle(FixedVector2 from, FixedVector2 to) {
    int64_t ax = from.X.Raw, ay = from.Y.Raw, bx = to.X.Raw, by = to.Y.Raw;
    if ((ax | ay) == 0 || (bx | by) == 0) return 0;
    FitTo31Bits(ax, ay);
    FitTo31Bits(bx, by);
    return FixedNum::FromRaw(detail::TurnToDegrees(detail::TurnOf(ax * by - ay * bx, ax * bx + ay * by)));
}

FixedNum Angle(FixedVector2 a, FixedVector2 b) { return Abs(SignedAngle(a, b)); }

FixedNum Angle(FixedVector3 a, FixedVector3 b) {
    int64_t ax = a.X.Raw, ay = a.Y.Raw, az = a.Z.Raw, bx = b.X.Raw, by = b.Y.Raw, bz = b.Z.Raw;
    if ((ax | ay | az) == 0 || (bx | by | bz) == 0) return 0;
    FitTo31Bits(ax, ay, az);
    FitTo31Bits(bx, by, bz);
    int64_t dot = (ax * bx >> 2) + (ay * by >> 2) + (az * bz >> 2);
    int64_t x = ay * bz - az * by, y = az * bx - ax * bz, z = ax * by - ay * bx;
    if ((x | y | z) == 0) return dot < 0 ? 180 : 0;
    int spare = std::countl_zero(Magnitude(x) | Magnitude(y) | Magnitude(z)) - 33;
    FitTo31Bits(x, y, z);
    auto sine = int64_t(detail::Root(uint64_t(x * x) + uint64_t(y * y) + uint64_t(z * z)));
    int down = spare + 2; // to the scale of the dot product
    sine = down > 0 ? sine >> down : sine << -down;
    return FixedNum::FromRaw(detail::TurnToDegrees(detail::TurnOf(sine, dot)));
}

FixedVector2 Rotate(FixedVector2 v, FixedNum radians) {
    FixedNum sin = Sin(radians), cos = Cos(radians);
    return {v.X * cos - v.Y * sin, v.X * sin + v.Y * cos};
}

} // namespace FixedMath
} // namespace lockstep
