#pragma once
#include "sim/commands/command.h"

namespace sim {

// The player's client shows his character. Only the first one counts.
struct CommandEntityInstantiated : PlayerCommand<CommandEntityInstantiated, 21, SentBy::People> {
    RECORD(CommandEntityInstantiated, ClassId)

    static void Check(Frame& frame, EntityHandle entity);
};

} // namespace sim
