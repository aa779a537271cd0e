#pragma once
#include "sim/model/record.h"

namespace sim {

struct GNpcSpawn {
    int32_t Flag = 0; // team
    int32_t Id = 0;
    int32_t Live = 0; // ticks; the largest int32: for ever
    int32_t NpcId = 0;
    int32_t PathId = 0; // below 0: none
    int32_t Spawn = 0;  // the list is sorted by it
    EntityHandle Creator;
    FixedVector3 Position;
    RECORD(GNpcSpawn, 941, Flag, Id, Live, NpcId, PathId, Spawn, Creator, Position)
};

} // namespace sim
