#pragma once
#include "sim/commands/command.h"
#include "sim/graphs/sd_events.h"

namespace sim {

// Triggers a game event in the entity's state graphs, even if it is dead.
struct CommandGameEvent : PlayerCommand<CommandGameEvent, 6> {
    std::string KeyName; // matches the KeyName of SdGameEvent nodes
    RECORD(CommandGameEvent, ClassId, KeyName)

    static bool Check(Frame& frame, EntityHandle entity) {
        const CommandGameEvent* command = Get(frame, entity);
        if (command) SdGameEvent::ExecuteEvent(frame, entity, command->KeyName, true);
        return command != nullptr;
    }
};

} // namespace sim
