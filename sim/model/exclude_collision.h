#pragma once
#include "sim/model/record.h"

namespace sim {

// Excludes an entity from collisions with all characters (Flag 0) or with one team (Flag).
struct AvatarExcludeCollision { // other characters can walk through the entity
    int32_t Flag = 0;
    Bool32 Enabled;
    RECORD(AvatarExcludeCollision, 797, Flag, Enabled)
};

struct FactorExcludeCollision { // hits and area queries ignore the entity
    int32_t Flag = 0;
    Bool32 Enabled;
    RECORD(FactorExcludeCollision, 809, Flag, Enabled)
};

} // namespace sim
