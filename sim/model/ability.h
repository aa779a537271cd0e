#pragma once
#include "sim/model/record.h"

namespace sim {

// A character's ability. Its charges ("layers") come back one by one, each after Cooldown ticks.
struct AbilityContainer {
    int32_t AimTime = 0;  // ticks spent aiming; CurrRange grows with it
    int32_t Cooldown = 0; // ticks for each layer
    int32_t CurLayer = 0;
    int32_t GraphInstId = 0; // the ability's state graph; 0: none
    int32_t Id = 0;          // 0: no ability
    int32_t InitTick = 0;
    int32_t InstId = 0;
    int32_t LastModifyLayerTick = 0;
    int32_t LastOutPreTick = 0; // last tick spent aiming
    int32_t MaxLayer = 0;
    int32_t NextId = 0; // takes over once the running cast ends; 0: none
    int32_t StartCoolDownTick = 0;
    int32_t StartTick = 0; // of the last cast
    Bool32 CanSpell;       // computed anew each tick
    Bool32 HasCommand;     // an accepted cast waits
    Bool32 InCoolDown;
    Bool32 InPreSpell;         // aiming
    Bool32 Interrupt;          // asks the running cast to stop
    Bool32 IsCloseModifyLayer; // layers don't come back by themselves
    Bool32 LayerChange;        // set in a slice, reported on the simulation thread
    Bool32 NextIEnterCd;       // NextId starts in full cooldown
    Bool32 NextWithFilter;     // the switch to NextId applies the avatar's filters again
    Bool32 Spelling;
    FixedNum CurrRange;
    FixedNum LastSpellRange;       // CurrRange when last aimed
    FixedNum Range;                // without what aiming adds
    FixedVector2 CommandDirection; // of the accepted cast
    FixedVector2 Direction;        // of the running cast
    FixedVector2 LastSpellDirection;
    RECORD(AbilityContainer, 563, AimTime, Cooldown, CurLayer, GraphInstId, Id, InitTick, InstId, LastModifyLayerTick,
           LastOutPreTick, MaxLayer, NextId, StartCoolDownTick, StartTick, CanSpell, HasCommand, InCoolDown, InPreSpell,
           Interrupt, IsCloseModifyLayer, LayerChange, NextIEnterCd, NextWithFilter, Spelling, CurrRange,
           LastSpellRange, Range, CommandDirection, Direction, LastSpellDirection)
};

} // namespace sim
