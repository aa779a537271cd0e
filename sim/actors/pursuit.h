#pragma once
#include "sim/model/combat_state.h"
#include "sim/model/core.h"

// What a character that thinks for itself remembers of fights: whom it is after and how much it still cares.
namespace sim {

struct HarmInfo;

namespace AICoreSystem {

constexpr int32_t UpdateInterval = 3; // ticks between two updates of a character, and what countdowns lose each time

// What combat tells.
void OnEntityDamaged(ThreadFrameView frame, EntityHandle target, EntityHandle source, const HarmInfo& harmInfo);
void OnCombatFsmChanged(ThreadFrameView frame, EntityHandle entity, CombatState state, CombatState previousState);

// Whom a character is after and how much it still cares. False, none or zero without an AIAgent.
bool SetPursuitAttacker(ThreadFrameView frame, EntityHandle entity, EntityHandle attacker);
EntityHandle GetPursuitAttacker(ThreadFrameView frame, EntityHandle entity);
bool SetPursuitTarget(ThreadFrameView frame, EntityHandle entity, EntityHandle target); // none: its last attacker
EntityHandle GetPursuitTarget(ThreadFrameView frame, EntityHandle entity);
bool SetPursuitPosition(ThreadFrameView frame, EntityHandle entity, FixedVector3 position);
FixedVector3 GetPursuitPosition(ThreadFrameView frame, EntityHandle entity);
int32_t GetDurability(ThreadFrameView frame, EntityHandle entity); // 0 to 1000
bool CostDurability(ThreadFrameView frame, EntityHandle entity, int32_t cost);
bool RecoverDurability(ThreadFrameView frame, EntityHandle entity, int32_t recover);

} // namespace AICoreSystem
} // namespace sim
