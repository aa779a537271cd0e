#pragma once
#include "sim/model/record.h"

namespace sim {

// A character's ability. Its charges ("layers") regenerate one at a time, each after Cooldown ticks.
struct AbilityContainer {
    int32_t AimTime = 0;  // ticks spent aiming; CurrRange grows with it
    int32_t Cooldown = 0; // ticks to regenerate one layer
    int32_t CurLayer = 0;
    int32_t GraphInstId = 0; // the ability's state graph; 0: none
    int32_t Id = 0;          // 0: no ability
    int32_t InitTick = 0;
    int32_t InstId = 0;
    int32_t LastModifyLayerTick = 0;
    int32_t LastOutPreTick = 0; // last tick spent aiming the ability
    int32_t MaxLayer = 0;
    int32_t NextId = 0; // ability that replaces this one when the running cast ends; 0: none
    int32_t StartCoolDownTick = 0;
    int32_t StartTick = 0; // tick of the last cast
    Bool32 CanSpell;       // recomputed each tick
    Bool32 HasCommand;     // a cast command was accepted and is pending
    Bool32 InCoolDown;
    Bool32 InPreSpell;         // the ability is being aimed
    Bool32 Interrupt;          // asks the running cast to stop
    Bool32 IsCloseModifyLayer; // disables the regeneration of layers
    Bool32 LayerChange;        // set in a worker slice; the main-thread system then raises the graph event
    Bool32 NextIEnterCd;       // NextId starts on full cooldown
    Bool32 NextWithFilter;     // the avatar's filters are applied again when NextId takes over
    Bool32 Spelling;
    FixedNum CurrRange;
    FixedNum LastSpellRange;       // CurrRange at the end of the last aiming
    FixedNum Range;                // base range, without the growth from aiming
    FixedVector2 CommandDirection; // direction of the accepted cast command
    FixedVector2 Direction;        // direction of the running cast
    FixedVector2 LastSpellDirection;
    RECORD(AbilityContainer, 563, AimTime, Cooldown, CurLayer, GraphInstId, Id, InitTick, InstId, LastModifyLayerTick,
           LastOutPreTick, MaxLayer, NextId, StartCoolDownTick, StartTick, CanSpell, HasCommand, InCoolDown, InPreSpell,
           Interrupt, IsCloseModifyLayer, LayerChange, NextIEnterCd, NextWithFilter, Spelling, CurrRange,
           LastSpellRange, Range, CommandDirection, Direction, LastSpellDirection)
};

} // namespace sim
