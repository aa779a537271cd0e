#pragma once
#include "sim/commands/command.h"

namespace sim {

// Brings a dead character back. Each returns true when it did.
struct CommandRebirth : PlayerCommand<CommandRebirth, 22, SentBy::People> {
    RECORD(CommandRebirth, ClassId)

    static bool Check(Frame& frame, EntityHandle entity);
    static bool Rebirth(Frame& frame, EntityHandle entity);       // where it lies
    static void RandomRebirth(Frame& frame, EntityHandle entity); // at a place that the scene's rule chooses
};

} // namespace sim
