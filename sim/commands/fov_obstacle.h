#pragma once
#include "sim/commands/command.h"
#include "sim/model/perception.h"

namespace sim {

// A perception query for what blocks the view nearby. Handled by EnvQuerySystem.
struct CommandFovObstacle : PlayerCommand<CommandFovObstacle, 20> {
    FixedNum Range;
    sim::StealthType StealthType{};
    sim::PeculiarType PeculiarType{};
    RECORD(CommandFovObstacle, ClassId, Range, StealthType, PeculiarType)

    static const CommandFovObstacle* Check(ThreadFrameView frame, EntityHandle entity) {
        ProfilerScope scope("CommandFovObstacle.Check");
        return GetOfPlayer(frame, entity);
    }
};

} // namespace sim
