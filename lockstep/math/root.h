#pragma once
#include <array>
#include <bit>
#include <cstdint>

// Square roots and inverse square roots without divisions, for lengths and unit vectors, of which a tick computes
// thousands. Inline for speed.
namespace lockstep::detail {

// First estimates for InverseRoot: 2^15 / sqrt(m) with m = n / 2^64, for the middle of each interval of n's upper ten
// bits. The first entry is for m = 1/4.
inline constexpr auto InverseRootStart = [] {
    std::array<uint16_t, 768> table{};
    uint64_t y = 65536;
    for (uint64_t i = 0; i < table.size(); ++i) {
        uint64_t square = (uint64_t(1) << 41) / (2 * (i + 256) + 1);
        while (y * y > square) --y;
        table[i] = uint16_t(y);
    }
    return table;
}();

// 2^40 / sqrt(n / 2^64), with an error from -2^5 to +1. Requires n >= 2^62.
inline uint64_t InverseRoot(uint64_t n) {
    uint64_t y = InverseRootStart[(n >> 54) - 256];
    // Two Newton steps, y += y * (1 - n y²) / 2.
    int64_t miss = (int64_t(1) << 62) - int64_t((n >> 32) * (y * y));
    y = (y << 15) + uint64_t((int64_t(y) * (miss >> 16)) >> 32);
    miss = (int64_t(1) << 60) - int64_t(uint64_t(((unsigned __int128)n * (y * y)) >> 64));
    return (y << 10) + uint64_t((int64_t(y) * (miss >> 16)) >> 35);
}

// Integer square root, rounded down.
inline uint64_t Root(uint64_t n) {
    if (n == 0) return 0;
    int shift = std::countl_zero(n) & ~1;
    uint64_t top = n << shift;
    uint64_t root = uint64_t(((unsigned __int128)top * (InverseRoot(top) - 2)) >> 72) >> (shift / 2);
    return root + (n - root * root > 2 * root);
}

// Square root of a FixedNum, raw to raw, rounded down; 0 for negative values.
inline int64_t FixedRoot(int64_t raw) {
    if (raw <= 0) return 0;
    if (raw < int64_t(1) << 48) return int64_t(Root(uint64_t(raw) << 16));
    // Root(raw) * 256 is the result except for its last 8 bits.
    uint64_t high = Root(uint64_t(raw));
    uint64_t root = high * 256 + (uint64_t(raw) - high * high) * 128 / high;
    while ((unsigned __int128)root * root > (unsigned __int128)raw << 16) --root;
    return int64_t(root);
}

constexpr uint64_t Magnitude(int64_t v) { return v < 0 ? 0 - uint64_t(v) : uint64_t(v); }

// Scales the values by the same power of two so that the largest has 31 bits. Sums of their products then fit into 64
// bits with the best precision.
template <class... Raw>
void FitTo31Bits(Raw&... v) {
    int spare = std::countl_zero((Magnitude(v) | ...)) - 33;
    if (spare >= 0)
        ((v = int64_t(uint64_t(v) << spare)), ...);
    else
        ((v = v < 0 ? -int64_t(Magnitude(v) >> -spare) : v >> -spare), ...);
}

// Normalizes a vector to `bits` fractional bits, rounded to nearest. The largest value must have 31 bits.
template <class... Raw>
void ToUnit(int bits, Raw&... v) {
    uint64_t sum = (uint64_t(v * v) + ...);
    int shift = std::countl_zero(sum) & ~1;
    uint64_t inverse = InverseRoot(sum << shift) >> 9;
    int point = 63 - bits - shift / 2;
    uint64_t half = uint64_t(1) << (point - 1);
    auto part = [=](int64_t raw) {
        auto unit = int64_t((Magnitude(raw) * inverse + half) >> point);
        int64_t sign = raw >> 63; // avoids a branch, which random signs would mispredict
        return (unit ^ sign) - sign;
    };
    ((v = part(v)), ...);
}

} // namespace lockstep::detail
