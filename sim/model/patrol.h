#pragma once
#include "sim/model/record.h"

namespace sim {

// An NPC on its way from point to point.
struct Patrol {
    int32_t Count = 0; // waits until this tick; 0: walks
    int32_t Id = 0;    // path; below 0: random points
    int32_t Index = 0; // of the way point
    int32_t Step = 0;  // 1 onwards, -1 back
    RECORD(Patrol, 937, Count, Id, Index, Step)
};

} // namespace sim
