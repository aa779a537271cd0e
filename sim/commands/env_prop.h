#pragma once
#include "sim/commands/command.h"
#include "sim/model/perception.h"

namespace sim {

// A perception query for props nearby. Handled by EnvQuerySystem.
struct CommandEnvProp : PlayerCommand<CommandEnvProp, 18> {
    int32_t Range = 0;
    sim::PropBoxState PropBoxState{};
    sim::ECollectPropType ECollectPropType{};
    RECORD(CommandEnvProp, ClassId, Range, PropBoxState, ECollectPropType)

    static const CommandEnvProp* Check(ThreadFrameView frame, EntityHandle entity);
};

} // namespace sim
