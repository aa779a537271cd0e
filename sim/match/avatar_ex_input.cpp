#include "sim/match/avatar_ex.h"
#include "sim/model/ai_agent.h"
#include "sim/model/frame.h"
#include "sim/model/input_link.h"
#include "sim/runtime/command_extensions.h"

// What steers a character: a bot's decisions reach the simulation as a player's do.
namespace sim {
namespace {

bool IsSteered(const AIAgent& agent) {
    return agent.AIType == AvatarAIType::Managed || agent.AIType == AvatarAIType::GOAP;
}

} // namespace

Input* AvatarEx::GetPLayerInput(ThreadFrameView frame, EntityHandle entity, const InputLink* link) {
    AIAgent* agent = frame->TryGet<AIAgent>(entity);
    if (agent && IsSteered(*agent)) return &agent->AIInput;
    return link && link->Player.IsValid() ? frame->GetPlayerInput(link->Player.Index()) : nullptr;
}

const CommandBase* AvatarEx::GetPlayerCommand(ThreadFrameView frame, EntityHandle entity, int classId) {
    const AIAgent* agent = frame->TryGet<AIAgent>(entity);
    const InputLink* link = frame->TryGet<InputLink>(entity);
    if (!agent || !link) return nullptr;
    if (!IsSteered(*agent)) return CommandExtensions::GetPlayerCommand(frame, link->Player, classId);
    if (agent->AICommand.Type == AICommandType::None) return nullptr;
    const CommandBase* command = agent->AICommand.GetAICommand(link->Player);
    return command && command->TypeId() == classId ? command : nullptr;
}

} // namespace sim
