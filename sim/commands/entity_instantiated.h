#pragma once
#include "sim/commands/command.h"

namespace sim {

// The player's client has created the view of their character. Only the first one has an effect.
struct CommandEntityInstantiated : PlayerCommand<CommandEntityInstantiated, 21, SentBy::Humans> {
    RECORD(CommandEntityInstantiated, ClassId)

    static void Check(Frame& frame, EntityHandle entity);
};

} // namespace sim
