#pragma once
#include "sim/model/enums.h"
#include "sim/model/record.h"

namespace sim {

// Team and kind of what stands in the way but is no character.
struct Obstacle {
    int32_t Val = 0; // its team when it has no SquadFlag
    ObstacleType type{};
    RECORD(Obstacle, 947, Val, type)
};

} // namespace sim
