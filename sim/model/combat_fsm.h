#pragma once
#include "sim/model/combat_state.h"
#include "sim/model/record.h"

namespace sim {

// What a character is doing in combat.
struct CombatFsm {
    CombatState LastState{};
    CombatState State{};
    int32_t BattleTick = 0;     // ticks left in battle; raised by combat, counted down
    int32_t Duration = 0;       // of the current state: counts up in Idle and PreSpell, down in the others
    int32_t LastBattleTick = 0; // when InBattle last changed
    Bool32 GhostToIdle;         // asks the ghost state to bring the character back
    Bool32 InBattle;
    Bool32 IsDeath;
    RECORD(CombatFsm, 523, LastState, State, BattleTick, Duration, LastBattleTick, GhostToIdle, InBattle, IsDeath)
};

} // namespace sim
