#include "sim/commands/command.h"
#include "sim/match/avatar_ex.h"
#include "sim/model/ai_agent.h"
#include "sim/model/frame.h"
#include "sim/model/input_link.h"

// Access to a character's input. Decisions of bots take the same path as those of players.
namespace sim {
namespace {

bool IsSteered(const AIAgent& agent) {
    return agent.AIType == AvatarAIType::Managed || agent.AIType == AvatarAIType::GOAP;
}

} // namespace

namespace AvatarEx {

Input* GetPLayerInput(ThreadFrameView frame, EntityHandle entity, const InputLink* link) {
    AIAgent* agent = frame->TryGet<AIAgent>(entity);
    if (agent && IsSteered(*agent)) return &agent->AIInput;
    return link && link->Player.IsValid() ? frame->GetPlayerInput(link->Player.Index()) : nullptr;
}

const CommandBase* GetPlayerCommand(ThreadFrameView frame, EntityHandle entity, int classId) {
    const AIAgent* agent = frame->TryGet<AIAgent>(entity);
    const InputLink* link = frame->TryGet<InputLink>(entity);
    if (!agent || !link) return nullptr;
    if (!IsSteered(*agent)) return CommandExtensions::GetSentCommand(frame, link->Player, classId);
    if (agent->AICommand.Type == AICommandType::None) return nullptr;
    const CommandBase* command = agent->AICommand.GetAICommand(link->Player);
    return command && command->TypeId() == classId ? command : nullptr;
}

void SetAIMoveEnable(ThreadFrameView frame, EntityHandle entity, bool enable) {
    if (AIAgent* agent = frame->TryGet<AIAgent>(entity)) agent->EnableMove = enable;
}
bool GetAIMoveEnable(ThreadFrameView frame, EntityHandle entity) {
    const AIAgent* agent = frame->TryGet<AIAgent>(entity);
    return !agent || agent->EnableMove;
}

bool SendAICommandAttack(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedNum precision,
                         FixedNum maxOffset, FixedNum maxRotate, FixedNum strafeSpeed, bool isShowLog) {
    return AIAgent::SendAICommandAttack(
        frame, self, PrecomputeAttackDir(frame, self, target, precision, maxOffset, maxRotate, strafeSpeed, isShowLog));
}
void CastSpellToTarget(ThreadFrameView frame, EntityHandle self, EntityHandle target) {
    const Pose3D *from = frame->TryGet<Pose3D>(self), *to = frame->TryGet<Pose3D>(target);
    if (from && to) AIAgent::SendAICommandSpell(frame, self, (to->Position - from->Position).XZ().Normalized());
}

} // namespace AvatarEx
} // namespace sim
