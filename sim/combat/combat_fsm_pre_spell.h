#pragma once
#include "sim/model/core.h"

namespace sim::CombatFsmPreSpell {

bool CheckPreSpell(ThreadFrameView frame, EntityHandle entity); // whether the ability may be aimed now

} // namespace sim::CombatFsmPreSpell
