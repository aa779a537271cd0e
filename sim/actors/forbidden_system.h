#pragma once
#include "sim/model/core.h"
#include "sim/model/forbidden.h"

// Bans on actions and buffs, counted per kind: an action is allowed again once every source has removed its ban.
// ForbiddenType::All, and buff id 0 when removing or resetting, apply to every kind. Functions return false for an
// entity without the Forbidden component.
namespace sim::ForbiddenSystem {

bool AddForbiddenAction(ThreadFrameView frame, EntityHandle entity, ForbiddenType type);
bool RemoveForbiddenAction(ThreadFrameView frame, EntityHandle entity, ForbiddenType type);
void ResetForbiddenAction(ThreadFrameView frame, EntityHandle entity, ForbiddenType type);
// Always false for ForbiddenType::All.
bool CheckForbiddenAction(ThreadFrameView frame, EntityHandle entity, ForbiddenType type);

bool AddForbiddenBuff(ThreadFrameView frame, EntityHandle entity, int32_t buffId);
bool RemoveForbiddenBuff(ThreadFrameView frame, EntityHandle entity, int32_t buffId);
bool ResetForbiddenBuff(ThreadFrameView frame, EntityHandle entity, int32_t buffId);
bool CheckForbiddenBuff(ThreadFrameView frame, EntityHandle entity, int32_t buffId);

} // namespace sim::ForbiddenSystem
