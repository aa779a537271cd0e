#pragma once
#include "sim/model/combat_state.h"
#include "sim/model/core.h"

// The machine that says what a character does in combat. Once per tick: the checks of every state, what forces a state,
// then one handler (combat_fsm_states.h).
namespace sim {

struct AbilityContainer;
struct Avatar;
struct CombatFsm;
struct Damageable;
struct InputLink;
struct Knapsack;
struct WeaponContainer;

// A character's parts, as all states need them.
struct CombatFilter {
    EntityHandle Entity;
    CombatFsm* Fsm;
    sim::Damageable* Damageable;
    sim::Avatar* Avatar;
    WeaponContainer* Weapon;
    sim::Knapsack* Knapsack;
    AbilityContainer* Ability;
    InputLink* Link;
};
// The same during its update. Most ticks bring no command: then no state asks for one.
struct CombatCharacter : CombatFilter {
    bool HasCommand = true;
};

namespace CombatFsmSystem {

CombatState AnyState(Frame& frame, const CombatCharacter& c); // the checks that apply in every state
// Tells the view, the state graphs and the bots. One draw of the entity's generator each.
void OnFsmStateChange(Frame& frame, EntityHandle entity, CombatState previousState, CombatState state);
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace CombatFsmSystem
} // namespace sim
