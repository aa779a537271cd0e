#pragma once
#include "sim/commands/command.h"

namespace sim {

// A message to the clients, or an emote: an effect on the sender that all players see.
struct CommandMsg : PlayerCommand<CommandMsg, 24> {
    int32_t Type = 0;  // 1: emote, else message
    int32_t Value = 0; // effect id of the emote
    std::string Msg;
    RECORD(CommandMsg, ClassId, Type, Value, Msg)

    static void Check(Frame& frame, EntityHandle entity);
};

} // namespace sim
