/*
 * Factories that return a fresh component by value and touch no frame, so the caller decides which
 * entity gets it. The inline ones need only their arguments; the three defined elsewhere read
 * tables by id.
 */
#pragma once
#include "sim/model/components.h"

// Initial values of components: all zero, except for the arguments and the values from tables.
namespace sim::ComponentUtil {

inline CombatFsm CreateCombatFsm(CombatState state, CombatState last) {
    // The braces clear the fields that aren't assigned below; keep them when adding fields.
    CombatFsm fsm{};
    fsm.State = state;
    fsm.LastState = last;
    return fsm;
}
inline Knapsack CreateKnapsack(int32_t tacMaxVal) {
    Knapsack knapsack{};
    knapsack.TacMaxVal = tacMaxVal;
    return knapsack;
}
inline SquadFlag CreateSquad(int32_t flag, int32_t index) {
    SquadFlag squad{};
    squad.Flag = flag;
    squad.Index = index;
    return squad;
}
Avatar CreateAvatar(int32_t id);
Damageable CreateDamageable(int32_t id);
Movable CreateMovable(int32_t id);

// These take no arguments, and the empty braces give the component its initial state.
inline AvatarTacticalProp CreateAvatarTacticalProp() { return {}; }
inline BuffContainer CreateBuffContainer() { return {}; }
inline StateDevContainer CreateStateDevContainer() { return {}; }
inline EffectContainer CreateEffectContainer() { return {}; }
inline AbilityContainer CreateAbilityContainer() { return {}; }
inline FilterContainer CreateFilterContainer() { return {}; }
inline ParamContainer CreateParamContainer() { return {}; }
inline NodeContainer CreateNodeContainer() { return {}; }
inline WeaponContainer CreateWeaponContainer() { return {}; }

} // namespace sim::ComponentUtil
