#pragma once
#include "sim/model/record.h"

namespace sim {

// When its entity is removed, the grassland appears.
struct TempGrassland {
    int32_t Delay = 0;    // ticks until it does
    int32_t Duration = 0; // 0: practically for ever
    int32_t Id = 0;
    RECORD(TempGrassland, 1009, Delay, Duration, Id)
};

struct TempGrasslandC {
    int32_t EndTick = 0; // the last one
    int32_t StartTick = 0;
    Bool32 Show;
    RECORD(TempGrasslandC, 1013, EndTick, StartTick, Show)
};

// Smoke works as a round grassland.
struct SmokeGrass {
    int32_t Duration = 0;
    int32_t EffectID = 0; // on entering
    int32_t GrasslandID = 0;
    int32_t SmokeID = 0;
    FixedNum Radius;
    FixedVector3 Pos;
    RECORD(SmokeGrass, 1019, Duration, EffectID, GrasslandID, SmokeID, Radius, Pos)
};

struct GrasslandInfo {
    int32_t Id = 0;
    int32_t Interval = 0;
    Bool32 IsPolygon;
    RECORD(GrasslandInfo, 1021, Id, Interval, IsPolygon)
};

} // namespace sim
