#pragma once
#include "common/record.h"
#include "lockstep/math/fixed.h"

// The deterministic random generator (PCG): 32-bit outputs from 64 bits of state. It is stored in the frame or in a
// component, and so is rolled back with it.
namespace lockstep {

struct SessionRandom {
    uint64_t State = 0;
    uint64_t Increment = 0;
    RECORD(SessionRandom, 409, State, Increment)

    static SessionRandom FromSeed(int32_t seed);
    uint32_t Next();
    FixedNum NextUnit();                  // [0, 1)
    uint32_t NextBounded(uint32_t bound); // [0, bound), uniform
    // From the lower bound up to, but not including, the upper one; min may be above max. Equal bounds draw no number.
    int32_t Next(int32_t min, int32_t max);
    FixedNum Next(FixedNum min, FixedNum max); // [min, max), or [max, min) if min is above max; always draws one number
};

} // namespace lockstep
