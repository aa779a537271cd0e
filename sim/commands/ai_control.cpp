#include "sim/commands/ai_control.h"

#include "sim/commands/env_entity.h"
#include "sim/commands/env_prop.h"
#include "sim/commands/env_widget.h"
#include "sim/commands/fov_obstacle.h"

namespace sim {

static std::unique_ptr<CommandBase> CreateControlled(uint8_t controlType) {
    switch (controlType) {
    case 0:
        return std::make_unique<CommandFovObstacle>();
    case 1:
        return std::make_unique<CommandEnvEntity>();
    case 2:
        return std::make_unique<CommandEnvProp>();
    case 3:
        return std::make_unique<CommandEnvWidget>();
    default:
        return nullptr;
    }
}

CommandAIControl::CommandAIControl(const CommandAIControl& other)
    : CommandOf(other),
      EntityHandleRaw(other.EntityHandleRaw),
      ControlType(other.ControlType),
      Command(other.Command ? other.Command->Clone() : nullptr) {}

void CommandAIControl::Serialize(BitPacker& stream) {
    stream.Serialize(EntityHandleRaw, ControlType);
    if (!stream.Writing()) Command = CreateControlled(ControlType);
    if (Command) Command->Serialize(stream);
}

const CommandAIControl* CommandAIControl::Check(ThreadFrameView frame, EntityHandle entity) {
    ProfilerScope scope("CommandAIControl.Check");
    return static_cast<const CommandAIControl*>(CommandExtensions::GetLinkCommand(frame, entity, ClassId));
}

} // namespace sim
