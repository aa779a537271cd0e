#pragma once
#include <compare>
#include <concepts>
#include <cstdint>
#include <limits>
#include <string>

// The simulation's number type: 64-bit fixed point with 16 fractional bits. Every operation is defined for every input
// and gives the same bits on all platforms: sums and products wrap, products round down, quotients round towards zero,
// and division by zero gives 0.
namespace lockstep {

struct FixedNum {
    int64_t Raw = 0;

    static constexpr int Bits = 16;

    constexpr FixedNum() = default;
    constexpr FixedNum(int32_t whole) : Raw(int64_t(whole) << Bits) {}
    FixedNum(std::floating_point auto) = delete; // would lose the fraction
    static constexpr FixedNum FromRaw(int64_t raw) {
        FixedNum n;
        n.Raw = raw;
        return n;
    }
    static constexpr FixedNum Max() { return FromRaw(std::numeric_limits<int64_t>::max()); }
    static constexpr FixedNum Min() { return FromRaw(std::numeric_limits<int64_t>::min()); }
    static constexpr FixedNum Smallest() { return FromRaw(1); } // the smallest positive number
    static constexpr FixedNum Half() { return FromRaw(1 << 15); }

    constexpr int32_t ToInt() const { return int32_t(Raw >> Bits); } // rounds down, also negative numbers
    constexpr int32_t CeilToInt() const { return int32_t((Raw + 0xFFFF) >> Bits); }

    constexpr auto operator<=>(const FixedNum&) const = default;
    constexpr FixedNum operator-() const { return FromRaw(int64_t(0 - uint64_t(Raw))); }
    constexpr FixedNum& operator+=(FixedNum b) { return *this = *this + b; }
    constexpr FixedNum& operator-=(FixedNum b) { return *this = *this - b; }
    constexpr FixedNum& operator*=(FixedNum b) { return *this = *this * b; }
    constexpr FixedNum& operator/=(FixedNum b) { return *this = *this / b; }

    friend constexpr FixedNum operator+(FixedNum a, FixedNum b) {
        return FromRaw(int64_t(uint64_t(a.Raw) + uint64_t(b.Raw)));
    }
    friend constexpr FixedNum operator-(FixedNum a, FixedNum b) {
        return FromRaw(int64_t(uint64_t(a.Raw) - uint64_t(b.Raw)));
    }
    friend constexpr FixedNum operator*(FixedNum a, FixedNum b) {
        return FromRaw(int64_t(uint64_t(a.Raw) * uint64_t(b.Raw)) >> Bits);
    }
    friend constexpr FixedNum operator*(FixedNum a, int32_t b) {
        return FromRaw(int64_t(uint64_t(a.Raw) * uint64_t(int64_t(b))));
    }
    friend constexpr FixedNum operator*(int32_t a, FixedNum b) { return b * a; }
    friend FixedNum operator*(FixedNum, std::floating_point auto) = delete;
    friend FixedNum operator*(std::floating_point auto, FixedNum) = delete;
    friend FixedNum operator/(FixedNum, std::floating_point auto) = delete;
    friend constexpr FixedNum operator/(FixedNum a, FixedNum b) {
        return FromRaw(Divide(int64_t(uint64_t(a.Raw) << Bits), b.Raw));
    }
    friend constexpr FixedNum operator/(FixedNum a, int32_t b) { return FromRaw(Divide(a.Raw, b)); }
    // The remainder has the sign of the dividend; x % 0 is 0.
    friend constexpr FixedNum operator%(FixedNum a, FixedNum b) {
        return b.Raw == 0 || b.Raw == -1 ? FixedNum() : FromRaw(a.Raw % b.Raw);
    }

    // Rounds towards zero. Never traps, unlike the built-in division by 0 or by -1.
    static constexpr int64_t Divide(int64_t a, int64_t b) {
        if (b == 0) return 0;
        return b == -1 ? int64_t(0 - uint64_t(a)) : a / b;
    }
};
static_assert(sizeof(FixedNum) == 8);

std::string ToText(FixedNum value); // the shortest decimal that parses back to the same bits
int32_t HashValue(FixedNum value);

constexpr FixedNum Min(FixedNum a, FixedNum b) { return b < a ? b : a; }
constexpr FixedNum Max(FixedNum a, FixedNum b) { return a < b ? b : a; }
constexpr FixedNum Clamp(FixedNum v, FixedNum low, FixedNum high) { return v < low ? low : v > high ? high : v; }
constexpr FixedNum Clamp01(FixedNum v) { return Clamp(v, 0, 1); }
constexpr FixedNum Abs(FixedNum v) { return v.Raw < 0 ? -v : v; }
// a + (b - a) * t, with t clamped to 0..1
constexpr FixedNum Lerp(FixedNum a, FixedNum b, FixedNum t) { return a + (b - a) * Clamp01(t); }

} // namespace lockstep
