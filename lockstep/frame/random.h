#pragma once
#include "common/record.h"
#include "lockstep/math/fixed.h"

// The deterministic generator: 32-bit outputs from 64 bits of state. It lives in the frame, or in a component, and
// rolls back with it.
namespace lockstep {

struct SessionRandom {
    uint64_t State = 0;
    uint64_t Increment = 0;
    RECORD(SessionRandom, 409, State, Increment)

    static SessionRandom FromSeed(int32_t seed);
    uint32_t Next();
    FixedNum NextUnit();                    // [0, 1)
    uint32_t NextBounded(uint32_t bound);   // [0, bound), every value equally likely
    int32_t Next(int32_t min, int32_t max); // between the bounds, whichever is lower, without the upper; equal: no draw
    FixedNum Next(FixedNum min, FixedNum max); // the same; always one draw
};

} // namespace lockstep
