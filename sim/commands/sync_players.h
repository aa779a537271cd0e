#pragma once
#include "sim/commands/command.h"

namespace sim {

// The match's player list. The newest valid one is used.
struct CommandSyncPlayers : PlayerCommand<CommandSyncPlayers, 26> {
    int64_t TimeStamp = 0;
    std::string Data; // see sim/actors/player_data.h
    RECORD(CommandSyncPlayers, ClassId, TimeStamp, Data)

    static void Check(Frame& frame);
    // Null unless newer than the frame's list.
    static const CommandSyncPlayers* GetCommand(Frame& frame, PlayerSlot player);
};

} // namespace sim
