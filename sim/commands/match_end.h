#pragma once
#include "sim/commands/command.h"

namespace sim {

// All players are there: the match may begin.
struct CommandMatchEnd : PlayerCommand<CommandMatchEnd, 25> {
    RECORD(CommandMatchEnd, ClassId)

    static void Check(Frame& frame);
    // Draws a level from pairs of level and weight.
    static int32_t GetBotLevel(Frame& frame, const std::vector<int32_t>* weights);
};

} // namespace sim
