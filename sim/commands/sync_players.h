#pragma once
#include "sim/commands/command.h"

namespace sim {

// The match's player list. The newest that can be read counts.
struct CommandSyncPlayers : PlayerCommand<CommandSyncPlayers, 26> {
    int64_t TimeStamp = 0;
    std::string Data; // see actors/player_data.h
    RECORD(CommandSyncPlayers, ClassId, TimeStamp, Data)

    static void Check(Frame& frame);
    static const CommandSyncPlayers* GetCommand(Frame& frame, PlayerSlot player); // null unless newer than the frame's
};

} // namespace sim
