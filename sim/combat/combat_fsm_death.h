#pragma once
#include "sim/model/core.h"

namespace sim {

struct WeaponContainer;

namespace CombatFsmDeath {

void DeathToIdle(Frame& frame, EntityHandle entity); // resets the data about the death when the character revives
void RefillExtraWeapons(WeaponContainer& weapons);

} // namespace CombatFsmDeath
} // namespace sim
