#pragma once
#include "sim/model/record.h"

namespace sim {

struct GNpcSpawn {
    int32_t Flag = 0; // team flag
    int32_t Id = 0;
    int32_t Live = 0; // lifetime in ticks; INT32_MAX: unlimited
    int32_t NpcId = 0;
    int32_t PathId = 0; // patrol path; below 0: none
    int32_t Spawn = 0;  // spawn tick, counted from the start of the game; NpcSpawnList is sorted by it
    EntityHandle Creator;
    FixedVector3 Position;
    RECORD(GNpcSpawn, 941, Flag, Id, Live, NpcId, PathId, Spawn, Creator, Position)
};

} // namespace sim
