#pragma once
#include "sim/model/combat_state.h"
#include "sim/model/core.h"

// Sends combat events to the state graphs of the entities involved.
namespace sim {

struct HarmInfo;

namespace CombatSignalsUtils {

void OnBulletHit(Frame& frame, EntityHandle bullet, EntityHandle target);
void OnMeleeHit(Frame& frame, EntityHandle source, EntityHandle target, int32_t weaponId, bool chargeAttack,
                const HarmInfo& harmInfo, FixedVector2 direction);
void OnSwitchWeapon(Frame& frame, EntityHandle entity, int32_t weaponId, SwitchWeaponType type);
void OnFsmStateChange(Frame& frame, EntityHandle entity, CombatState previousState, CombatState state);

} // namespace CombatSignalsUtils
} // namespace sim
