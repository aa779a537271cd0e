#pragma once
#include "sim/model/record.h"

namespace sim {

// A channelled area. It completes after Duration ticks if a qualifying avatar is inside all the time.
struct Casting {
    int32_t CreateTick = 0;
    int32_t Duration = 0;
    int32_t Id = 0; // key in the frame's CastingDict
    Bool32 IncludeEnemy;
    Bool32 IncludeFall; // downed avatars qualify
    Bool32 IncludeSelf;
    Bool32 IncludeTeam;
    EntityHandle Creator;
    FixedNum Radius;
    FixedVector3 Pos;
    RECORD(Casting, 569, CreateTick, Duration, Id, IncludeEnemy, IncludeFall, IncludeSelf, IncludeTeam, Creator, Radius,
           Pos)
};

} // namespace sim
