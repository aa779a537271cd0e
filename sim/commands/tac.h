#pragma once
#include "sim/commands/cached_command.h"

namespace sim {

// Throws or places the tactical prop in hand. Handled by KnapsackSystem.
struct CommandTac : PlayerCommand<CommandTac, 14>, CachedCommand<CommandTac> {
    FixedVector2 Direction;
    RECORD(CommandTac, ClassId, Direction)

    void Bound() { Direction = Bounded(Direction); }
    static const CommandTac* Check(Frame& frame, EntityHandle entity) {
        const auto* command = MayAct(frame, entity, ForbiddenType::UseTacticalProp) ? Get(frame, entity) : nullptr;
        if (command) InitCache(entity);
        return command;
    }
};

} // namespace sim
