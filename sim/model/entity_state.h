#pragma once
#include "sim/model/combat_fsm.h"
#include "sim/model/qrandom.h"

// What code often asks an entity for, whatever components it has.
namespace sim {

CombatState StateOf(ThreadFrameView frame, EntityHandle entity);          // Idle without a state machine
bool IsIn(ThreadFrameView frame, EntityHandle entity, CombatState state); // false without one
QRandom& RandomOf(ThreadFrameView frame, EntityHandle entity);            // InvalidOperationError when it is gone

} // namespace sim
