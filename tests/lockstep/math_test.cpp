#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "common/errors.h"
#include "lockstep/frame/random.h"
#include "lockstep/math/conversions.h"
#include "lockstep/math/fixed_math.h"

namespace lockstep {

// For the messages of failed assertions.
void PrintTo(FixedNum v, std::ostream* out) { *out << ToText(v) << " [" << v.Raw << "]"; }
void PrintTo(FixedVector2 v, std::ostream* out) { *out << ToText(v); }
void PrintTo(FixedVector3 v, std::ostream* out) { *out << ToText(v); }

namespace {

using namespace FixedMath;

FixedNum Raw(int64_t raw) { return FixedNum::FromRaw(raw); }
FixedNum N(std::string_view text) { return ParseFixedNum(text); }

constexpr int64_t Largest = INT64_MAX, Smallest = INT64_MIN;
constexpr long double Degree = 180 / 3.14159265358979323846264338327950288L;

// Random values of all magnitudes.
struct Draw {
    std::mt19937_64 Bits{42};
    int64_t operator()(int maxBits = 63) { return int64_t(Bits()) >> (64 - maxBits + int(Bits() % uint64_t(maxBits))); }
    FixedVector2 Vector2(int maxBits) { return {Raw((*this)(maxBits)), Raw((*this)(maxBits))}; }
    FixedVector3 Vector3(int maxBits) { return {Raw((*this)(maxBits)), Raw((*this)(maxBits)), Raw((*this)(maxBits))}; }
};

TEST(Math, ArithmeticIsDefinedForEveryInput) {
    struct {
        FixedNum Result;
        int64_t Raw;
    } cases[] = {
        {Raw(-1) * Raw(1), -1}, // products round down
        {Raw(3) * FixedNum::Half(), 1},
        {Raw(-3) * FixedNum::Half(), -2},
        {N("1.5") * N("-2.5"), -245760},
        {FixedNum::Max() + Raw(1), Smallest},
        {FixedNum::Min() - Raw(1), Largest},
        {-FixedNum::Min(), Smallest},
        {Abs(FixedNum::Min()), Smallest},
        {FixedNum(7) / FixedNum(2), 229376},
        {Raw(-3) / 2, -1}, // quotients round towards zero
        {Raw(-3) / FixedNum(2), -1},
        {FixedNum(5) / FixedNum(0), 0},
        {FixedNum(5) / 0, 0},
        {FixedNum::Min() / -1, Smallest},
        {FixedNum::Min() / Raw(-1), 0},
        {FixedNum(-370) % FixedNum(360), -10 * 65536},
        {FixedNum(5) % FixedNum(0), 0},
        {FixedNum::Min() % Raw(-1), 0},
        {Lerp(FixedNum(0), FixedNum(1), Raw(21845)), 21845},
        {Lerp(FixedNum(2), FixedNum(4), FixedNum(9)), 4 * 65536},
        {DegToRad() * 90, 102870},
    };
    for (size_t i = 0; i < std::size(cases); ++i) EXPECT_EQ(cases[i].Result.Raw, cases[i].Raw) << "case " << i;
    EXPECT_EQ(N("-0.5").ToInt(), -1);
    EXPECT_EQ(N("2.9").ToInt(), 2);
    EXPECT_EQ(N("2.1").CeilToInt(), 3);
    EXPECT_EQ(N("-2.1").CeilToInt(), -2);
    EXPECT_EQ(FixedNum(3).CeilToInt(), 3);
}

TEST(Math, RootsAreExactAndRoundedDown) {
    auto isRoot = [](unsigned __int128 root, unsigned __int128 square) {
        return root * root <= square && (root + 1) * (root + 1) > square;
    };
    for (uint64_t root = 1; root <= 0xFFFFFFFF; root += root < 70000 ? 1 : 65521) {
        ASSERT_EQ(SqrtRaw(root * root), root);
        ASSERT_EQ(SqrtRaw(root * root - 1), root - 1);
        ASSERT_EQ(SqrtRaw(root * root + 2 * root), root);
    }
    EXPECT_EQ(SqrtRaw(0), 0u);
    EXPECT_EQ(SqrtRaw(~uint64_t(0)), 0xFFFFFFFFu);
    Draw draw;
    for (int i = 0; i < 300000; ++i) {
        auto whole = uint64_t(draw(64));
        ASSERT_TRUE(isRoot(SqrtRaw(whole), whole)) << whole;
        int64_t raw = std::abs(draw());
        ASSERT_TRUE(isRoot(uint64_t(Sqrt(Raw(raw)).Raw), (unsigned __int128)raw << 16)) << raw;
    }
    EXPECT_TRUE(isRoot(uint64_t(Sqrt(FixedNum::Max()).Raw), (unsigned __int128)Largest << 16));
    EXPECT_EQ(Sqrt(-1), FixedNum(0));
    EXPECT_EQ(Sqrt(FixedNum::Min()), FixedNum(0));
}

TEST(Math, LengthsAndUnitVectorsArePrecise) {
    EXPECT_EQ((FixedVector2{30, 40}.Length()), FixedNum(50));
    EXPECT_EQ((FixedVector3{-2, 3, 6}.Length()), FixedNum(7));
    EXPECT_EQ((FixedVector2{Raw(255), Raw(255)}.Length()), FixedNum(0)); // each square rounds down first
    EXPECT_EQ((FixedVector2{3, 4}.Normalized()), (FixedVector2{N("0.6"), N("0.8")}));
    EXPECT_EQ((FixedVector3{0, Raw(-1), 0}.Normalized()), (FixedVector3{0, -1, 0}));
    EXPECT_EQ(FixedVector2::Zero().Normalized(), FixedVector2::Zero());
    EXPECT_EQ((FixedVector3{0, 0, FixedNum::Min()}.Normalized()), (FixedVector3{0, 0, -1}));
    Draw draw;
    for (int i = 0; i < 100000; ++i) {
        FixedVector3 v = draw.Vector3(2 + i % 62);
        long double x = v.X.Raw, y = v.Y.Raw, z = v.Z.Raw, length = std::sqrt(x * x + y * y + z * z);
        if (length == 0) continue;
        FixedVector3 unit = v.Normalized();
        ASSERT_NEAR(double(unit.X.Raw), double(x / length * 65536), 0.501) << ToText(v);
        ASSERT_NEAR(double(unit.Z.Raw), double(z / length * 65536), 0.501) << ToText(v);
    }
}

TEST(Math, SineAndCosineOfEveryAngle) {
    for (int i = 0; i < 411774; ++i) {
        ASSERT_EQ(Sin(Raw(i)).Raw, std::lround(std::sin(i / 65536.0L) * 65536)) << i;
        ASSERT_EQ(Cos(Raw(-i)).Raw, std::lround(std::cos(i / 65536.0L) * 65536)) << i;
    }
    EXPECT_EQ(Sin(Raw(-51435)), -Sin(Raw(51435)));
    EXPECT_EQ(Sin(Raw(411774 + 51435)), Sin(Raw(51435)));
    EXPECT_EQ(Cos(FixedNum::Min()), Cos(Raw(int64_t((uint64_t(1) << 63) % 411774))));
    EXPECT_EQ(Sin(DegToRad() * 90), FixedNum(1));
}

TEST(Math, Angles) {
    struct {
        FixedVector2 From, To;
        const char* Degrees; // from -180 to 180, counter-clockwise
    } cases[] = {
        {{1, 0}, {0, 1}, "90"},
        {{0, 1}, {1, 0}, "-90"},
        {{1, 0}, {1, 1}, "45"},
        {{1, 0}, {Raw(1), Raw(1)}, "45"},
        {{1, 0}, {-1, -1}, "-135"},
        {{3, 4}, {-6, -8}, "180"},
        {{Raw(123), Raw(-77)}, {Raw(123000), Raw(-77000)}, "0"},
        {{1, 0}, {0, 0}, "0"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(SignedAngle(c.From, c.To), N(c.Degrees)) << ToText(c.From) << ToText(c.To);
        EXPECT_EQ(Angle(c.From, c.To), Abs(N(c.Degrees)));
        EXPECT_EQ(Angle(FromXZ(c.From), FromXZ(c.To)), Abs(N(c.Degrees)));
    }
    Draw draw;
    for (int i = 0; i < 100000; ++i) {
        FixedVector3 a = draw.Vector3(2 + i % 44), b = draw.Vector3(2 + i % 37);
        long double ax = a.X.Raw, ay = a.Y.Raw, az = a.Z.Raw, bx = b.X.Raw, by = b.Y.Raw, bz = b.Z.Raw;
        if ((a.X.Raw | a.Z.Raw) == 0 || (b.X.Raw | b.Z.Raw) == 0) continue;
        long double x = ay * bz - az * by, y = az * bx - ax * bz, z = ax * by - ay * bx;
        long double angle = std::atan2(std::sqrt(x * x + y * y + z * z), ax * bx + ay * by + az * bz) * Degree;
        ASSERT_NEAR(double(Angle(a, b).Raw), double(angle * 65536), 0.6) << ToText(a) << ToText(b);
        angle = std::abs(std::atan2(ax * bz - az * bx, ax * bx + az * bz)) * Degree;
        ASSERT_NEAR(double(Angle(a.XZ(), b.XZ()).Raw), double(angle * 65536), 0.6) << ToText(a) << ToText(b);
    }
    for (int raw = -65536; raw <= 65536; ++raw) {
        ASSERT_NEAR(double(Asin(Raw(raw)).Raw), double(std::asin(raw / 65536.0L) * 65536), 0.501);
        ASSERT_NEAR(double(Acos(Raw(raw)).Raw), double(std::acos(raw / 65536.0L) * 65536), 0.501);
    }
    EXPECT_EQ(Asin(Raw(65537)), FixedNum::Min());
    EXPECT_EQ(Acos(Raw(-65537)), FixedNum::Min());
    EXPECT_EQ(Atan2(0, -1).Raw, 205887);
    FixedVector2 turned = Rotate({0, 1}, -DegToRad() * 90); // clockwise from Z is X
    EXPECT_EQ(turned.X, FixedNum(1));
    EXPECT_LE(Abs(turned.Y).Raw, 80); // 90 degrees in radians are rounded down
}

void ExpectNear(FixedVector3 a, FixedVector3 b, int64_t raw, const std::string& what) {
    FixedVector3 d = a - b;
    EXPECT_LE(std::max({std::abs(d.X.Raw), std::abs(d.Y.Raw), std::abs(d.Z.Raw)}), raw)
        << what << ": " << ToText(a) << ToText(b);
}

TEST(Math, Rotations) {
    using Q = FixedQuaternion;
    struct {
        Q Rotation;
        FixedVector3 From, To;
    } cases[] = {
        {Q::AngleAxis(90, {0, 1, 0}), {0, 0, 30}, {30, 0, 0}},
        {Q::AngleAxis(-90, {0, 5, 0}), {0, 2, 30}, {-30, 2, 0}},
        {Q::AngleAxis(90, {1, 0, 0}), {0, 0, 1}, {0, -1, 0}},
        {Q::AngleAxis(180, {0, 0, 1}), {1, 2, 3}, {-1, -2, 3}},
        {Q::AngleAxis(360 + 90, {0, 0, 1}), {1, 0, 0}, {0, 1, 0}},
        {Q::AngleAxis(90, {0, 0, 0}), {1, 2, 3}, {1, 2, 3}},
        {Q{}, {1, 2, 3}, {1, 2, 3}}, // not set: no rotation
        {Q::LookRotation(FixedVector3{0, 0, -7}), {0, 1, 1}, {0, 1, -1}},
        {Q::LookRotation(FixedVector3{0, 3, 0}), {0, 0, 1}, {0, 1, 0}},
        {Q::LookRotation(FixedVector2{1, 0}), {1, 0, 0}, {0, 0, -1}},
        {Q::LookRotation(FixedVector3{}), {1, 2, 3}, {1, 2, 3}},
        {Q::Euler({0, 90, 0}), {0, 0, 1}, {1, 0, 0}},
        {Q::Euler({90, 90, 0}), {0, 0, 1}, {0, -1, 0}}, // about X first, then Y
        {Q::Euler({90, 0, 90}), {1, 0, 0}, {0, 0, 1}},  // about Z first, then X
    };
    for (size_t i = 0; i < std::size(cases); ++i) {
        ExpectNear(cases[i].Rotation * cases[i].From, cases[i].To, 0, "case " + std::to_string(i));
        ExpectNear(cases[i].Rotation.Conjugate() * cases[i].To, cases[i].From, 0, "back, case " + std::to_string(i));
    }
    ExpectNear(Q::AngleAxis(-30, FixedVector3::Up()).EulerAngles(), {0, 330, 0}, 100, "below 0");
    ExpectNear(Q::Euler({-90, 40, 0}).EulerAngles(), {270, 40, 0}, 200, "straight up");

    Q a = Q::AngleAxis(350, {0, 1, 0}), b = Q::AngleAxis(30, {0, 1, 0}); // 40 degrees apart
    for (auto [t, degrees] : {std::pair{"0", 350}, {"0.25", 0}, {"1", 30}, {"2", 70}, {"-0.5", 330}})
        ExpectNear(Slerp(a, b, N(t)).Forward(), Q::AngleAxis(degrees, {0, 1, 0}).Forward(), 5, t);
    EXPECT_EQ(Slerp(a, a, 7), a);

    Draw draw;
    for (int i = 0; i < 20000; ++i) {
        FixedVector3 look = draw.Vector3(2 + i % 50), v = draw.Vector3(17);
        if (look == FixedVector3::Zero()) continue;
        ASSERT_LE(Angle(Q::LookRotation(look).Forward(), look).Raw, 200) << ToText(look); // 0.003 degrees
        FixedVector3 angles = {Raw(draw(22)), Raw(draw(23)), Raw(draw(23))};              // up to 32 and 64 degrees
        Q one = Q::Euler(angles);
        Q three =
            Q::AngleAxis(angles.Y, {0, 1, 0}) * Q::AngleAxis(angles.X, {1, 0, 0}) * Q::AngleAxis(angles.Z, {0, 0, 1});
        ExpectNear(one * v, three * v, 8, "Euler order");
        ExpectNear(Q::Euler(one.EulerAngles()) * v, one * v, 8, "Euler angles read back");
        if (HasFailure()) return;
    }
}

TEST(Math, Texts) {
    struct {
        const char* Text;
        int64_t Raw;
    } read[] = {
        {"", 0},
        {"  \t", 0},
        {"7", 458752},
        {"0.5", 32768},
        {"0.1", 6554},
        {" -1.5 ", -98304},
        {".25", 16384},
        {"5.", 327680},
        {"-.5", -32768},
        {"+3", 196608},
        {"0.123456789012345", 8091},
        {"0.99999999", 65536},
        {"1.525879E-05", 1},
        {"1E+07", int64_t(10000000) << 16},
        {"2.5e3", 2500 << 16},
        {"140737488355327.99998", Largest},
        {"-140737488355328", Smallest},
    };
    for (const auto& c : read) EXPECT_EQ(ParseFixedNum(c.Text).Raw, c.Raw) << c.Text;
    for (const char* text : {"x", "1.2.3", "1 2", "-", ".", "--1", "1e", "1e999999999999", "0x10", "1,5", "e5", "NaN"})
        EXPECT_THROW(ParseFixedNum(text), common::FormatError) << text;
    for (const char* text : {"140737488355328", "-140737488355328.1", "99999999999999999999999999", "1e40"})
        EXPECT_THROW(ParseFixedNum(text), common::OverflowError) << text;

    for (int raw = -70000; raw <= 70000; ++raw) ASSERT_EQ(ParseFixedNum(ToText(Raw(raw))).Raw, raw) << ToText(Raw(raw));
    EXPECT_EQ(ParseFixedNum(ToText(FixedNum::Min())), FixedNum::Min());
    EXPECT_EQ(ParseFixedNum(ToText(FixedNum::Max())), FixedNum::Max());
    EXPECT_EQ(ToText(FixedVector3{N("1.5"), 0, N("-2.25")}), "(1.5, 0, -2.25)");
    EXPECT_EQ(ToText(N("-0.1")), "-0.1");

    struct {
        float Value;
        const char* Text;
    } floats[] = {{1.5f, "1.5"},       {10 / 3.0f, "3.333333"}, {1 / 65536.0f, "1.525879E-05"},
                  {0.0001f, "0.0001"}, {9999999, "9999999"},    {1e7f, "1E+07"},
                  {-0.0f, "0"},        {-2.25f, "-2.25"}};
    for (const auto& c : floats) EXPECT_EQ(FloatToText(c.Value), c.Text);
    EXPECT_EQ(FromFloat(-1.99999f).Raw, -131071);
    EXPECT_EQ(FromFloat(1e30f), FixedNum::Max());
    EXPECT_EQ(FromFloat(std::nanf("")), FixedNum(0));
    EXPECT_EQ(ToFloat(N("-2.25")), -2.25f);
}

TEST(Math, Generator) {
    SessionRandom r = SessionRandom::FromSeed(0);
    EXPECT_EQ(r.State, 0xE220A8397B1DCDAFu);
    EXPECT_EQ(r.Increment, 0x6E789E6AA1B965F4u);
    SessionRandom unit = r;
    EXPECT_EQ(unit.NextUnit().Raw, 16673);
    EXPECT_EQ(r.Next(), 0x412162A4u);
    EXPECT_EQ(r.State, 0xA45329C4B9DB5EB8u);
    EXPECT_EQ(r.Next(0, 100), 34);
    EXPECT_EQ(r.Next(100, 0), 86);
    EXPECT_EQ(r.Next(0, 100), 99);

    SessionRandom before = r;
    EXPECT_EQ(r.Next(5, 5), 5);
    EXPECT_EQ(r.State, before.State);
    EXPECT_EQ(r.Next(FixedNum(5), FixedNum(5)), FixedNum(5));
    before.Next();
    EXPECT_EQ(r.State, before.State);
    EXPECT_EQ(r.Next(0, 1), 0);
    before.Next();
    EXPECT_EQ(r.State, before.State);
    for (int i = 0; i < 1000; ++i) {
        ASSERT_LT(r.Next(INT32_MAX, INT32_MIN), INT32_MAX);
        FixedNum value = r.Next(N("2.5"), N("-1.5"));
        ASSERT_TRUE(value >= N("-1.5") && value < N("2.5"));
    }
    EXPECT_EQ(SessionRandom::FromSeed(-1).State, SessionRandom::FromSeed(-1).State);
    EXPECT_NE(SessionRandom::FromSeed(-1).State, SessionRandom::FromSeed(1).State);
}

// Results must be identical for every compiler, processor and optimization level, or peers would diverge.
TEST(Math, ResultsAreTheSameOnAllPlatforms) {
    Draw draw;
    uint64_t hash = 0;
    auto add = [&hash](auto... values) {
        ((hash = (hash ^ uint64_t(values.Raw)) * 0x9E3779B97F4A7C15u, hash ^= hash >> 32), ...);
    };
    for (int i = 0; i < 20000; ++i) {
        FixedVector3 a = draw.Vector3(2 + i % 62), b = draw.Vector3(2 + i % 35);
        FixedVector3 unit = a.Normalized(), turned = FixedQuaternion::LookRotation(a) * b,
                     euler = FixedQuaternion::Euler(a).EulerAngles();
        add(a.Length(), unit.X, unit.Y, unit.Z, Angle(a, b), SignedAngle(a.XZ(), b.XZ()), Sin(a.X), Cos(a.Y),
            Atan2(a.X, a.Z), Asin(unit.X), Sqrt(a.X), a.X * b.X, a.X / b.Y, turned.X, turned.Y, turned.Z, euler.X,
            euler.Y, euler.Z);
    }
    EXPECT_EQ(hash, 18038399856004858250u);
}

} // namespace
} // namespace lockstep
