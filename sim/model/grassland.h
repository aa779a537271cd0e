#pragma once
#include "sim/model/record.h"

namespace sim {

// A grassland that appears when its entity is removed.
struct TempGrassland {
    int32_t Delay = 0;    // ticks from the removal until it appears
    int32_t Duration = 0; // 0: practically unlimited
    int32_t Id = 0;
    RECORD(TempGrassland, 1009, Delay, Duration, Id)
};

struct TempGrasslandC {
    int32_t EndTick = 0; // last tick at which it is shown
    int32_t StartTick = 0;
    Bool32 Show;
    RECORD(TempGrasslandC, 1013, EndTick, StartTick, Show)
};

// A smoke cloud, which works like a circular grassland.
struct SmokeGrass {
    int32_t Duration = 0;
    int32_t EffectID = 0; // effect on entering the smoke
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
