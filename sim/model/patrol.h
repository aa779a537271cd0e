#pragma once
#include "sim/model/record.h"

namespace sim {

// An NPC's patrol along a path.
struct Patrol {
    int32_t Count = 0; // tick until which the NPC waits; 0: it walks
    int32_t Id = 0;    // path id; below 0: random points
    int32_t Index = 0; // index of the next way point
    int32_t Step = 0;  // direction along the path: 1 forwards, -1 back
    RECORD(Patrol, 937, Count, Id, Index, Step)
};

} // namespace sim
