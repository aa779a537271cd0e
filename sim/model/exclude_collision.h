#pragma once
#include "sim/model/record.h"

namespace sim {

// Characters can walk through the entity.
struct AvatarExcludeCollision {
    int32_t Flag = 0; // team that this applies to; 0: all characters
    Bool32 Enabled;
    RECORD(AvatarExcludeCollision, 797, Flag, Enabled)
};

// Hits and area queries ignore the entity.
struct FactorExcludeCollision {
    int32_t Flag = 0; // team whose hits and queries ignore it; 0: all
    Bool32 Enabled;
    RECORD(FactorExcludeCollision, 809, Flag, Enabled)
};

} // namespace sim
