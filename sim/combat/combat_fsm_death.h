#pragma once
#include "sim/model/core.h"

namespace sim {

struct WeaponContainer;

namespace CombatFsmDeath {

void DeathToIdle(Frame& frame, EntityHandle entity); // forgets the death, as the character gets up again
void RefillExtraWeapons(WeaponContainer& weapons);

} // namespace CombatFsmDeath
} // namespace sim
