#pragma once
#include "sim/model/core.h"

// Whether a character is in battle, and since when. Without the state machine: false, and nothing happens.
namespace sim::CombatFsmUtils {

bool ChangeInBattle(Frame& frame, EntityHandle entity, bool inBattle); // what holds now
// After harm: both count as in battle when they are near each other. sb, tb: whether source and target are meant.
void CheckInBattle(Frame& frame, EntityHandle source, EntityHandle target, bool sb, bool tb);
void ChangeBattleTick(Frame& frame, EntityHandle entity, int32_t tick); // below 1: the avatar's own length
bool IsDeath(ThreadFrameView frame, EntityHandle entity);               // for a while already, not just in this moment

} // namespace sim::CombatFsmUtils
