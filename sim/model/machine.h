#pragma once
#include "sim/model/record.h"

namespace sim {

struct MachineC {
    int32_t CanUseTick = 0; // tick from which the machine can be used again
    int32_t Tick = 0;       // tick at which the running use takes effect
    int32_t UseCount = 0;   // uses left
    RECORD(MachineC, 1031, CanUseTick, Tick, UseCount)
};

struct BuildingContainer {
    int32_t Id = 0;
    int32_t Interval = 0;
    RECORD(BuildingContainer, 1033, Id, Interval)
};

} // namespace sim
