#pragma once
#include "sim/model/core.h"
#include "sim/model/forbidden.h"

// Bans on kinds of actions and on buffs, counted: an action comes back when every source has lifted its ban. All, and
// the buff id 0 when lifting, mean every kind. An entity without the component can't be banned: false.
namespace sim::ForbiddenSystem {

bool AddForbiddenAction(ThreadFrameView frame, EntityHandle entity, ForbiddenType type);
bool RemoveForbiddenAction(ThreadFrameView frame, EntityHandle entity, ForbiddenType type);
void ResetForbiddenAction(ThreadFrameView frame, EntityHandle entity, ForbiddenType type);
bool CheckForbiddenAction(ThreadFrameView frame, EntityHandle entity, ForbiddenType type); // All: always false

bool AddForbiddenBuff(ThreadFrameView frame, EntityHandle entity, int32_t buffId);
bool RemoveForbiddenBuff(ThreadFrameView frame, EntityHandle entity, int32_t buffId);
bool ResetForbiddenBuff(ThreadFrameView frame, EntityHandle entity, int32_t buffId);
bool CheckForbiddenBuff(ThreadFrameView frame, EntityHandle entity, int32_t buffId);

} // namespace sim::ForbiddenSystem
