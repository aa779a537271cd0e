#pragma once
#include "sim/commands/command.h"

namespace sim {

// Revives a dead character. Check and Rebirth return whether they did.
struct CommandRebirth : PlayerCommand<CommandRebirth, 22, SentBy::Humans> {
    RECORD(CommandRebirth, ClassId)

    static bool Check(Frame& frame, EntityHandle entity);
    static bool Rebirth(Frame& frame, EntityHandle entity);       // at its position
    static void RandomRebirth(Frame& frame, EntityHandle entity); // at a position chosen by the scene's RebirthType
};

} // namespace sim
