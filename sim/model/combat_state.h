#pragma once
#include <cstdint>

#include "common/enum_names.h"
#include "sim/model/enum_flags.h"

// Combat states of a character, single and as sets.
namespace sim {

enum class CombatState : int32_t {
    Any = -1, // wildcard; never an actual state
    Idle,
    Aim,
    Attack,
    Reload,
    Throwing,
    Switch,
    ReplenishBlood,
    Pick,
    Spell,
    Fall, // knocked down, can be rescued
    Death,
    PreSpell, // aiming the ability
    Ghost,
};
ENUM_NAMES(CombatState, Any, Idle, Aim, Attack, Reload, Throwing, Switch, ReplenishBlood, Pick, Spell, Fall, Death,
           PreSpell, Ghost)
constexpr bool IsShooting(CombatState state) { return state == CombatState::Aim || state == CombatState::Attack; }
constexpr bool IsFighting(CombatState state) { return IsShooting(state) || state == CombatState::Throwing; }

// Set of combat states: bit n stands for state n.
enum class ICombatState : int32_t {
    None = 0,
    Idle = 1 << 0,
    Aim = 1 << 1,
    Attack = 1 << 2,
    Reload = 1 << 3,
    Throwing = 1 << 4,
    Switch = 1 << 5,
    ReplenishBlood = 1 << 6,
    Pick = 1 << 7,
    Spell = 1 << 8,
    Fall = 1 << 9,
    Death = 1 << 10,
    PreSpell = 1 << 11,
    Ghost = 1 << 12,
};
ENUM_NAMES(ICombatState, None, Idle, Aim, Attack, Reload, Throwing, Switch, ReplenishBlood, Pick, Spell, Fall, Death,
           PreSpell, Ghost)
SIM_FLAGS(ICombatState)
inline bool InState(ICombatState states, CombatState state) { // Any is in no set
    return state >= CombatState::Idle && state <= CombatState::Ghost && HasFlag(states, ICombatState(1 << int(state)));
}
enum class SwitchWeaponType : int32_t { In, Out };
ENUM_NAMES(SwitchWeaponType, In, Out)
enum class ReplenishBloodState : int32_t { Start, Success, End };
ENUM_NAMES(ReplenishBloodState, Start, Success, End)

} // namespace sim
