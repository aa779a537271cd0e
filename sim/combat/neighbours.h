#pragma once
#include "sim/model/core.h"
#include "sim/model/enums.h"

// What combat calls of the bots, who are still being built. Gives way to an include of the real header.
namespace sim {

struct HarmInfo;

namespace AICoreSystem {
void OnEntityDamaged(ThreadFrameView frame, EntityHandle target, EntityHandle source, const HarmInfo& harmInfo);
void OnCombatFsmChanged(ThreadFrameView frame, EntityHandle entity, CombatState state, CombatState previousState);
} // namespace AICoreSystem

} // namespace sim
