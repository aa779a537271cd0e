#pragma once
#include "sim/model/combat_state.h"
#include "sim/model/core.h"

// Pursuit data of AI-controlled characters: attacker, target, position, and durability, which decides how long they
// pursue.
namespace sim {

struct HarmInfo;

namespace AICoreSystem {

constexpr int32_t UpdateInterval = 3; // ticks between two AI updates of a character; countdowns lose as much per update

// Called by combat.
void OnEntityDamaged(ThreadFrameView frame, EntityHandle target, EntityHandle source, const HarmInfo& harmInfo);
void OnCombatFsmChanged(ThreadFrameView frame, EntityHandle entity, CombatState state, CombatState previousState);

// These return false, no entity or zero for an entity without an AIAgent.
bool SetPursuitAttacker(ThreadFrameView frame, EntityHandle entity, EntityHandle attacker);
EntityHandle GetPursuitAttacker(ThreadFrameView frame, EntityHandle entity);
bool SetPursuitTarget(ThreadFrameView frame, EntityHandle entity, EntityHandle target); // none: the last attacker
EntityHandle GetPursuitTarget(ThreadFrameView frame, EntityHandle entity);
bool SetPursuitPosition(ThreadFrameView frame, EntityHandle entity, FixedVector3 position);
FixedVector3 GetPursuitPosition(ThreadFrameView frame, EntityHandle entity);
int32_t GetDurability(ThreadFrameView frame, EntityHandle entity); // 0 to 1000
bool CostDurability(ThreadFrameView frame, EntityHandle entity, int32_t cost);
bool RecoverDurability(ThreadFrameView frame, EntityHandle entity, int32_t recover);

} // namespace AICoreSystem
} // namespace sim
