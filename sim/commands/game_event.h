#pragma once
#include "sim/commands/command.h"
#include "sim/graphs/sd_events.h"

namespace sim {

// Sets off a game event of the entity's graphs, also when it is dead.
struct CommandGameEvent : PlayerCommand<CommandGameEvent, 6> {
    std::string KeyName; // that the nodes carry
    RECORD(CommandGameEvent, ClassId, KeyName)

    static bool Check(Frame& frame, EntityHandle entity) {
        const CommandGameEvent* command = Get(frame, entity);
        if (command) SdGameEvent::ExecuteEvent(frame, entity, command->KeyName, true);
        return command != nullptr;
    }
};

} // namespace sim
