#include "sim/bots/bot.h"

#include "lockstep/assets/map.h"

namespace sim {

const NavigationMesh* Bot::NavMesh() const {
    const SimMap* map = View->Map();
    return map ? map->FindNavMesh("NavMesh") : nullptr;
}

} // namespace sim
