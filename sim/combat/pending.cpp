#include "sim/combat/neighbours.h"

// What combat calls of the bots and is not written yet: it gives way to the real one, wherever that stands.
namespace sim::AICoreSystem {

__attribute__((weak)) void OnEntityDamaged(ThreadFrameView, EntityHandle, EntityHandle, const HarmInfo&) {}
__attribute__((weak)) void OnCombatFsmChanged(ThreadFrameView, EntityHandle, CombatState, CombatState) {}

} // namespace sim::AICoreSystem
