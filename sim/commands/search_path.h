#pragma once
#include "sim/commands/command.h"

namespace sim {

// Moves the character along a path to the position. Handled by AIPrepareSystem.
struct CommandSearchPath : PlayerCommand<CommandSearchPath, 15> {
    FixedVector3 Position;
    RECORD(CommandSearchPath, ClassId, Position)

    static const CommandSearchPath* Check(ThreadFrameView frame, EntityHandle entity) {
        return IsDead(frame, entity) ? nullptr : Get(frame, entity);
    }
};

} // namespace sim
