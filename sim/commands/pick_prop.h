#pragma once
#include "sim/commands/command.h"

namespace sim {

// Picks up a prop. Handled by PickSystemMutiThread.
struct CommandPickProp : PlayerCommand<CommandPickProp, 9> {
    int32_t NodeId = 0; // prop node that holds it
    int32_t InstId = 0;
    RECORD(CommandPickProp, ClassId, NodeId, InstId)

    static const CommandPickProp* Check(ThreadFrameView frame, EntityHandle entity) {
        return MayAct(frame, entity, ForbiddenType::Pick) ? Get(frame, entity) : nullptr;
    }
};

} // namespace sim
