#pragma once
#include "sim/model/combat_fsm.h"
#include "sim/model/qrandom.h"

// Common queries that work for entities with any set of components.
namespace sim {

CombatState StateOf(ThreadFrameView frame, EntityHandle entity);          // Idle if there is no state machine
bool IsIn(ThreadFrameView frame, EntityHandle entity, CombatState state); // false if there is no state machine
QRandom& RandomOf(ThreadFrameView frame, EntityHandle entity); // InvalidOperationError if the entity doesn't exist

} // namespace sim
