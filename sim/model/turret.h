#pragma once
#include "sim/model/harm.h"
#include "sim/model/record.h"

namespace sim {

// A placed device with a limited lifetime.
struct Turret {
    int32_t CreateTime = 0;
    int32_t Lifetime = 0;
    int32_t StartTime = 0; // inactive until after this tick
    Bool32 IsBlast;        // destroyed in this tick
    EntityHandle Initiator;
    FixedNum ExploderDistance; // explodes if the initiator is farther away than this
    sim::HarmInfo HarmInfo;
    RECORD(Turret, 619, CreateTime, Lifetime, StartTime, IsBlast, Initiator, ExploderDistance, HarmInfo)
};

} // namespace sim
