#pragma once
#include "sim/commands/command.h"

namespace sim {

// Picks something up. The pick system goes on from here.
struct CommandPickProp : PlayerCommand<CommandPickProp, 9> {
    int32_t NodeId = 0; // the place where it lies
    int32_t InstId = 0;
    RECORD(CommandPickProp, ClassId, NodeId, InstId)

    static const CommandPickProp* Check(ThreadFrameView frame, EntityHandle entity) {
        return MayAct(frame, entity, ForbiddenType::Pick) ? Get(frame, entity) : nullptr;
    }
};

} // namespace sim
