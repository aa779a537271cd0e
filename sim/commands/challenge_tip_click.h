#pragma once
#include "sim/commands/command.h"
#include "sim/graphs/sd_events.h"
#include "sim/tables/birth_config.h"

namespace sim {

// The player has closed a tip of the tutorial, so the tutorial's state graph can continue.
struct CommandChallengeTipClick : PlayerCommand<CommandChallengeTipClick, 27> {
    int32_t TextKey = 0;
    RECORD(CommandChallengeTipClick, ClassId, TextKey)

    static void Check(Frame& frame, EntityHandle entity) {
        if (BirthConfig::GameModel1 != GameModel::Challenge || !frame.HasMainLink()) return;
        const CommandChallengeTipClick* command = Get(frame, entity);
        if (command) OnNewbieTipClickEvent::ExecuteEvent(frame, entity, command->TextKey);
    }
};

} // namespace sim
