#pragma once
#include "sim/commands/command.h"

namespace sim {

// Asks for a way. The bots' AIPrepareSystem goes on from here.
struct CommandSearchPath : PlayerCommand<CommandSearchPath, 15> {
    FixedVector3 Position;
    RECORD(CommandSearchPath, ClassId, Position)

    static const CommandSearchPath* Check(ThreadFrameView frame, EntityHandle entity) {
        return IsDead(frame, entity) ? nullptr : Get(frame, entity);
    }
};

} // namespace sim
