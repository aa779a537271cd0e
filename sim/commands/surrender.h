#pragma once
#include "sim/commands/command.h"

namespace sim {

// Leaves the battle: the character dies as if by poison, and the player's reward score is lost.
struct CommandSurrender : PlayerCommand<CommandSurrender, 23, SentBy::Humans> {
    RECORD(CommandSurrender, ClassId)

    static void Check(Frame& frame, EntityHandle entity);
};

} // namespace sim
