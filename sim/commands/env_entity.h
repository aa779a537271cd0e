#pragma once
#include "sim/commands/command.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/perception.h"

namespace sim {

// A perception query for entities nearby. Handled by EnvQuerySystem.
struct CommandEnvEntity : PlayerCommand<CommandEnvEntity, 17> {
    int32_t Range = 0;
    sim::StealthType StealthType{};
    sim::PeculiarType PeculiarType{};
    RECORD(CommandEnvEntity, ClassId, Range, StealthType, PeculiarType)

    static const CommandEnvEntity* Check(ThreadFrameView frame, EntityHandle entity) {
        if (!FrameExtensions::InMatching(frame) && !FrameExtensions::InGaming(frame)) return nullptr;
        ProfilerScope scope("CommandEnvEntity.Check");
        return GetOfPlayer(frame, entity);
    }
};

} // namespace sim
