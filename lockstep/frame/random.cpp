#include "lockstep/frame/random.h"

#include <bit>

namespace lockstep {
namespace {

uint64_t Mix(uint64_t z) {
    z = (z ^ z >> 30) * 0xBF58476D1CE4E5B9ull;
    z = (z ^ z >> 27) * 0x94D049BB133111EBull;
    return z ^ z >> 31;
}

} // namespace

SessionRandom SessionRandom::FromSeed(int32_t seed) {
    uint64_t n = uint64_t(int64_t(seed));
    return {Mix(n + 0x9E3779B97F4A7C15ull), Mix(n + 0x3C6EF372FE94F82Aull)};
}

uint32_t SessionRandom::Next() {
    uint64_t old = State;
    State = old * 6364136223846793005ull + (Increment | 1);
    return std::rotr(uint32_t((old >> 18 ^ old) >> 27), int(old >> 59));
}

FixedNum SessionRandom::NextUnit() { return FixedNum::FromRaw(Next() >> 16); }

uint32_t SessionRandom::NextBounded(uint32_t bound) {
    if (bound == 0) return 0;
    uint32_t threshold = (0u - bound) % bound;
    for (;;)
        if (uint32_t value = Next(); value >= threshold) return value % bound;
}

int32_t SessionRandom::Next(int32_t min, int32_t max) {
    if (min == max) return min;
    int32_t low = min < max ? min : max, high = min < max ? max : min;
    return int32_t(uint32_t(low) + NextBounded(uint32_t(high) - uint32_t(low)));
}

FixedNum SessionRandom::Next(FixedNum min, FixedNum max) {
    FixedNum low = Min(min, max), high = Max(min, max);
    return low + (high - low) * NextUnit();
}

} // namespace lockstep
