#pragma once
#include "sim/commands/command.h"

namespace sim {

// Calls the squad to the player's position. Each type of cue has its own cooldown.
struct CommandCue : PlayerCommand<CommandCue, 8, SentBy::Humans> {
    int32_t Type = 0; // 0 help, 1 warning, 2 resource
    RECORD(CommandCue, ClassId, Type)

    static void Check(Frame& frame, EntityHandle entity);
    // Ticks since the last cue of this type; 0: a new one is allowed.
    static int32_t GetTick(Frame& frame, EntityHandle entity, int32_t type);
    static bool CheckShowCue(Frame& frame, EntityHandle entity, int32_t type);
};

} // namespace sim
