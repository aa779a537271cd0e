#pragma once
#include "sim/model/record.h"

namespace sim {

// An area that someone channels. It finishes after Duration if an avatar that counts is always inside.
struct Casting {
    int32_t CreateTick = 0;
    int32_t Duration = 0;
    int32_t Id = 0; // its key in the frame's castings
    Bool32 IncludeEnemy;
    Bool32 IncludeFall; // downed avatars count
    Bool32 IncludeSelf;
    Bool32 IncludeTeam;
    EntityHandle Creator;
    FixedNum Radius;
    FixedVector3 Pos;
    RECORD(Casting, 569, CreateTick, Duration, Id, IncludeEnemy, IncludeFall, IncludeSelf, IncludeTeam, Creator, Radius,
           Pos)
};

} // namespace sim
