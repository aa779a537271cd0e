#pragma once
#include "sim/commands/command.h"

namespace sim {

// All players have joined: the match may begin.
struct CommandMatchEnd : PlayerCommand<CommandMatchEnd, 25> {
    int64_t TimeStamp = 0; // MatchRoomPacket::Time of the oldest player list with which the match may begin; 0: any
    RECORD(CommandMatchEnd, ClassId, TimeStamp)

    static void Check(Frame& frame);
    // Draws a level from pairs of level and weight.
    static int32_t GetBotLevel(Frame& frame, const std::vector<int32_t>* weights);
};

} // namespace sim
