#pragma once
#include "sim/model/bot_type.h"
#include "sim/model/input.h"
#include "sim/model/record.h"

namespace sim {

// Binds a character to the player or bot whose input controls it.
struct InputLink {
    sim::BotType BotType{};
    InputType Type{}; // input type applied in this tick
    // Ticks left in which the aim is forced to AttackTarget, or else along TargetAttackDirection.
    int32_t TargetAttackTick = 0;
    // Ticks left in which movement is forced to MoveTarget, or else along TargetMoveDirection.
    int32_t TargetMoveTick = 0;
    int32_t UserId = 0;
    PlayerSlot Player;
    Bool32 IsInit;  // the character is bound to its player
    Bool32 IsLeave; // the player left the match
    Bool32 isLoad;  // the player's client has finished loading
    EntityHandle AttackTarget;
    EntityHandle MoveTarget;
    FixedVector2 TargetAttackDirection;
    FixedVector2 TargetMoveDirection;
    RECORD(InputLink, 709, BotType, Type, TargetAttackTick, TargetMoveTick, UserId, Player, IsInit, IsLeave, isLoad,
           AttackTarget, MoveTarget, TargetAttackDirection, TargetMoveDirection)
};

} // namespace sim
