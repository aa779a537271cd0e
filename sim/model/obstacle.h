#pragma once
#include "common/enum_names.h"
#include "sim/model/record.h"

namespace sim {

enum class ObstacleType : int32_t { Default, Damageable, Role, Wall, Npc };
ENUM_NAMES(ObstacleType, Default, Damageable, Role, Wall, Npc)

// Team and kind of an obstacle that isn't a character.
struct Obstacle {
    int32_t Val = 0; // team, if the entity has no SquadFlag
    ObstacleType type{};
    RECORD(Obstacle, 947, Val, type)
};

} // namespace sim
