#pragma once
#include "sim/commands/cached_command.h"
#include "sim/model/forbidden.h"

namespace sim {

// A single attack; continuous fire is part of the player's input. Handled by WeaponSystem.
struct CommandAttack : PlayerCommand<CommandAttack, 4>, CachedCommand<CommandAttack> {
    FixedVector2 Direction;
    RECORD(CommandAttack, ClassId, Direction)

    void Bound() { Direction = Bounded(Direction); }
    static const CommandAttack* Check(Frame& frame, EntityHandle entity) {
        const CommandAttack* command = MayAct(frame, entity, ForbiddenType::Attack) ? Get(frame, entity) : nullptr;
        if (command) InitCache(entity);
        return command;
    }
};

} // namespace sim
