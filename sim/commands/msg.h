#pragma once
#include "sim/commands/command.h"

namespace sim {

// A message to the clients, or an effect on the sender that all see: an emote.
struct CommandMsg : PlayerCommand<CommandMsg, 24> {
    int32_t Type = 0;  // 1: the effect
    int32_t Value = 0; // its id
    std::string Msg;
    RECORD(CommandMsg, ClassId, Type, Value, Msg)

    static void Check(Frame& frame, EntityHandle entity);
};

} // namespace sim
