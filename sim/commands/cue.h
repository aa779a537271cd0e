#pragma once
#include "sim/commands/command.h"

namespace sim {

// Calls the squad to where one stands. Each kind of cue has to wait before it comes again.
struct CommandCue : PlayerCommand<CommandCue, 8, SentBy::People> {
    int32_t Type = 0; // 0 help, 1 warning, 2 resource
    RECORD(CommandCue, ClassId, Type)

    static void Check(Frame& frame, EntityHandle entity);
    static int32_t GetTick(Frame& frame, EntityHandle entity, int32_t type); // since the last one; 0: it may cue again
    static bool CheckShowCue(Frame& frame, EntityHandle entity, int32_t type);
};

} // namespace sim
