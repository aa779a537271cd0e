#pragma once
#include "sim/model/harm.h"
#include "sim/model/record.h"

namespace sim {

// A placed device that acts for a while.
struct Turret {
    int32_t CreateTime = 0;
    int32_t Lifetime = 0;
    int32_t StartTime = 0; // acts after this tick
    Bool32 IsBlast;        // destroyed in this tick
    EntityHandle Initiator;
    FixedNum ExploderDistance; // blasts when its initiator is farther away
    sim::HarmInfo HarmInfo;
    RECORD(Turret, 619, CreateTime, Lifetime, StartTime, IsBlast, Initiator, ExploderDistance, HarmInfo)
};

} // namespace sim
