#pragma once
#include "sim/model/core.h"

// Zones and other things on the map that act on who or what comes near.
namespace sim {

struct DeleteFlyerData;

namespace InteractionUtils {

// The first zone that deletes the projectiles of that team at that point; InstId 0: none.
DeleteFlyerData InDeleteZone(ThreadFrameView frame, int32_t flag, FixedVector3 point);

} // namespace InteractionUtils
} // namespace sim
