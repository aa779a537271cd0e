#pragma once
#include "sim/commands/command.h"
#include "sim/model/movable.h"

namespace sim {

// A question about what is around, asked for another entity. AIControlSystem passes it on.
struct CommandAIControl : CommandOf<CommandAIControl, 3> {
    uint64_t EntityHandleRaw = 0;
    uint8_t ControlType = 0; // of Command: 0 CommandFovObstacle, 1 EnvEntity, 2 EnvProp, 3 EnvWidget; else none
    std::unique_ptr<CommandBase> Command;

    CommandAIControl() = default;
    CommandAIControl(const CommandAIControl& other);
    void Serialize(BitPacker& stream) override;
    static const CommandAIControl* Check(ThreadFrameView frame, EntityHandle entity);
};

} // namespace sim
