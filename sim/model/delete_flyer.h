#pragma once
#include "sim/model/record.h"

namespace sim {

// A zone that deletes projectiles.
struct DeleteFlyerData {
    int32_t Duration = 0;
    int32_t Flag = 0; // team flag of the zone
    int32_t InstId = 0;
    int32_t KeyInt = 0; // a new zone with the same key and initiator replaces this one
    int32_t Tick = 0;   // tick at which the zone was created or last replaced
    Bool32 IsFollow;    // the zone moves with Initiator
    Bool32 IsTeam;
    EntityHandle Initiator;
    FixedNum Radius;
    FixedVector3 V3;
    RECORD(DeleteFlyerData, 997, Duration, Flag, InstId, KeyInt, Tick, IsFollow, IsTeam, Initiator, Radius, V3)
};

} // namespace sim
