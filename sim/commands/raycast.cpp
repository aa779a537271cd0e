#include "sim/commands/raycast.h"

#include "sim/match/frame_extensions.h"
#include "sim/model/input_link.h"
#include "sim/tables/birth_config.h"

namespace sim {

bool MaySense(ThreadFrameView frame, EntityHandle entity) {
    const InputLink* link = frame->TryGet<InputLink>(entity);
    return FrameExtensions::InGaming(frame) &&
           (BirthConfig::IsAITraining || (link && link->BotType == BotType::Training));
}

const CommandRaycast* CommandRaycast::Check(Frame& frame, EntityHandle entity) {
    if (!MaySense(frame, entity)) return nullptr;
    const CommandRaycast* command = GetOfPlayer(frame, entity);
    if (!command || command->RaycastInputList.size() > MaxSensors) return nullptr;
    for (const RaycastInput& input : command->RaycastInputList)
        if (input.RayAngles.size() > MaxRays) return nullptr;
    return command;
}

} // namespace sim
