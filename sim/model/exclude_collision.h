#pragma once
#include "sim/model/record.h"

namespace sim {

// Who doesn't collide with an entity: everybody (Flag 0) or one team.
struct AvatarExcludeCollision { // other characters walk through it
    int32_t Flag = 0;
    Bool32 Enabled;
    RECORD(AvatarExcludeCollision, 797, Flag, Enabled)
};

struct FactorExcludeCollision { // hits and area queries pass it by
    int32_t Flag = 0;
    Bool32 Enabled;
    RECORD(FactorExcludeCollision, 809, Flag, Enabled)
};

} // namespace sim
