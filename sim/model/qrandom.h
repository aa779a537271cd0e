#pragma once
#include "lockstep/frame/random.h"
#include "sim/model/record.h"

namespace sim {

// An entity's own generator, so that the order in which slices visit entities changes nobody's numbers.
struct QRandom {
    SessionRandom RNG;
    RECORD(QRandom, 1399, RNG)

    SessionRandom& Random() { return RNG; }
    static QRandom Create(Frame& frame); // seeded from the frame's generator: simulation thread only
    static QRandom Create(EntityHandle entity);
    static QRandom CreateTemp(int32_t seed); // without an entity
    void Init(int32_t seed) { *this = CreateTemp(seed); }
    void Init(EntityHandle entity) { *this = Create(entity); }
    void Release() { RNG = {}; }

    int32_t Next(int32_t min, int32_t max) { return RNG.Next(min, max); } // without the upper bound
    FixedNum Next() { return RNG.NextUnit(); }                            // [0, 1)
    FixedNum Next(FixedNum min, FixedNum max) { return RNG.Next(min, max); }
    FixedVector2 NextVector2();
    FixedVector3 NextVector3();
    FixedVector2 InsideUnitCircle();              // a direction
    FixedVector2 InsideUnitCircleSkipNormalize(); // a point of the square from -1 to 1
    FixedVector3 InsideUnitSphere();

    static QRandom SeedFor(const Frame& frame, EntityHandle entity); // from session, place and tick: no draw
    // The entity's generator; null when there is none. True when it was there.
    static bool Check(ThreadFrameView frame, EntityHandle entity, QRandom*& random);
};

} // namespace sim
