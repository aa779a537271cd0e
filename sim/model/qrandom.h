#pragma once
#include "lockstep/frame/random.h"
#include "sim/model/record.h"

namespace sim {

// Random generator of one entity. Results don't depend on the order in which worker slices visit the entities.
struct QRandom {
    SessionRandom RNG;
    RECORD(QRandom, 1399, RNG)

    SessionRandom& Random() { return RNG; }
    static QRandom Create(Frame& frame); // seeded from the frame's generator; simulation thread only
    static QRandom Create(EntityHandle entity);
    static QRandom CreateTemp(int32_t seed); // not bound to an entity
    void Init(int32_t seed) { *this = CreateTemp(seed); }
    void Init(EntityHandle entity) { *this = Create(entity); }
    void Release() { RNG = {}; }

    int32_t Next(int32_t min, int32_t max) { return RNG.Next(min, max); } // max is exclusive
    FixedNum Next() { return RNG.NextUnit(); }                            // in [0, 1)
    FixedNum Next(FixedNum min, FixedNum max) { return RNG.Next(min, max); }
    FixedVector2 NextVector2();
    FixedVector3 NextVector3();
    FixedVector2 InsideUnitCircle();              // normalized direction
    FixedVector2 InsideUnitCircleSkipNormalize(); // point in the square from -1 to 1
    FixedVector3 InsideUnitSphere();

    // Seed from session, entity index and tick; draws nothing.
    static QRandom SeedFor(const Frame& frame, EntityHandle entity);
    // Gets the entity's generator, or null if there is none. Returns whether it existed before the call.
    static bool Check(ThreadFrameView frame, EntityHandle entity, QRandom*& random);
};

} // namespace sim
