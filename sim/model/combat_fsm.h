#pragma once
#include "sim/model/combat_state.h"
#include "sim/model/record.h"

namespace sim {

// A character's combat state machine.
struct CombatFsm {
    CombatState LastState{};
    CombatState State{};
    int32_t BattleTick = 0; // ticks left in battle; reset by combat, counts down
    // In Idle, PreSpell and ReplenishBlood: ticks since the state began; else ticks left, if the state ends by itself.
    int32_t Duration = 0;
    int32_t LastBattleTick = 0; // tick at which InBattle last changed
    Bool32 GhostToIdle;         // requests that the ghost state end and the character return
    Bool32 InBattle;
    Bool32 IsDeath;
    RECORD(CombatFsm, 523, LastState, State, BattleTick, Duration, LastBattleTick, GhostToIdle, InBattle, IsDeath)
};

} // namespace sim
