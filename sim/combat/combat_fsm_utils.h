#pragma once
#include "sim/model/core.h"

// Whether characters count as in battle. Functions return false or do nothing for an entity without CombatFsm.
namespace sim::CombatFsmUtils {

bool ChangeInBattle(Frame& frame, EntityHandle entity, bool inBattle); // returns the new state
// After damage: source (if sb) and target (if tb) count as in battle if they are near each other.
void CheckInBattle(Frame& frame, EntityHandle source, EntityHandle target, bool sb, bool tb);
// Sets the time in battle; below 1: the avatar's default.
void ChangeBattleTick(Frame& frame, EntityHandle entity, int32_t tick);
bool IsDeath(ThreadFrameView frame, EntityHandle entity); // true from 300 ticks after the death on

} // namespace sim::CombatFsmUtils
