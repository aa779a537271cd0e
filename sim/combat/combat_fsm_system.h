#pragma once
#include "sim/model/combat_state.h"
#include "sim/model/core.h"

// The combat state machine of characters. Each tick runs the checks for all states, then transitions forced by
// abilities and tactical props, then the handler of the current state (combat_fsm_states.h).
namespace sim {

struct AbilityContainer;
struct Avatar;
struct CombatFsm;
struct Damageable;
struct InputLink;
struct Knapsack;
struct WeaponContainer;

// The components of a character that all states use.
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
// A character during its update. HasCommand: whether its player or bot AI has sent any command for this tick; if not,
// the states don't search for one.
struct CombatCharacter : CombatFilter {
    bool HasCommand = true;
};

namespace CombatFsmSystem {

CombatState AnyState(Frame& frame, const CombatCharacter& c); // the checks that apply in every state
// Notifies the client, the state graphs and the bot AI. Draws one number from the entity's random generator.
void OnFsmStateChange(Frame& frame, EntityHandle entity, CombatState previousState, CombatState state);
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace CombatFsmSystem
} // namespace sim
