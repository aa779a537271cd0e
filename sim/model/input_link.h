#pragma once
#include "sim/model/bot_type.h"
#include "sim/model/input.h"
#include "sim/model/record.h"

namespace sim {

// Whose input drives a character.
struct InputLink {
    sim::BotType BotType{};
    InputType Type{};             // as applied in this tick
    int32_t TargetAttackTick = 0; // ticks left in which the aim goes to AttackTarget, or along TargetAttackDirection
    int32_t TargetMoveTick = 0;   // the same for moving
    int32_t UserId = 0;
    PlayerSlot Player;
    Bool32 IsInit;  // bound to its player
    Bool32 IsLeave; // the player left the match
    Bool32 isLoad;  // the player's client has loaded
    EntityHandle AttackTarget;
    EntityHandle MoveTarget;
    FixedVector2 TargetAttackDirection;
    FixedVector2 TargetMoveDirection;
    RECORD(InputLink, 709, BotType, Type, TargetAttackTick, TargetMoveTick, UserId, Player, IsInit, IsLeave, isLoad,
           AttackTarget, MoveTarget, TargetAttackDirection, TargetMoveDirection)
};

} // namespace sim
