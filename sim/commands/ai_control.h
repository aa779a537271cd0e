#pragma once
#include "sim/commands/command.h"
#include "sim/model/movable.h"

namespace sim {

// A perception query for another entity. Handled by AIControlSystem.
struct CommandAIControl : CommandOf<CommandAIControl, 3> {
    uint64_t EntityHandleRaw = 0;
    uint8_t ControlType = 0; // type of Command: 0 CommandFovObstacle, 1 EnvEntity, 2 EnvProp, 3 EnvWidget; others: null
    std::unique_ptr<CommandBase> Command;

    CommandAIControl() = default;
    CommandAIControl(const CommandAIControl& other);
    void Serialize(BitPacker& stream) override;
    static const CommandAIControl* Check(ThreadFrameView frame, EntityHandle entity);
};

} // namespace sim
