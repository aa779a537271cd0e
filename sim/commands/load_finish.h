#pragma once
#include "sim/commands/command.h"
#include "sim/model/input_link.h"

namespace sim {

// The player's client has loaded the battle.
struct CommandLoadFinish : PlayerCommand<CommandLoadFinish, 28> {
    RECORD(CommandLoadFinish, ClassId)

    static void Check(Frame& frame, EntityHandle entity) {
        InputLink* link = frame.TryGet<InputLink>(entity);
        if (link && !link->isLoad && Get(frame, entity)) link->isLoad = true;
    }
};

} // namespace sim
