#pragma once
#include "sim/model/core.h"

namespace sim::CombatFsmDeath {

void DeathToIdle(Frame& frame, EntityHandle entity); // forgets the death, as the character gets up again

} // namespace sim::CombatFsmDeath
