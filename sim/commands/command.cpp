#include "sim/commands/command.h"

#include "sim/actors/forbidden_system.h"
#include "sim/match/avatar_ex.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/input_link.h"

namespace sim {
namespace CommandExtensions {

const CommandBase* GetSentCommand(ThreadFrameView frame, PlayerSlot player, int classId) {
    for (const auto& command : frame->PlayerCommands(player))
        if (command->TypeId() == classId) return command.get();
    return nullptr;
}

const CommandBase* GetLinkCommand(ThreadFrameView frame, EntityHandle entity, int classId) {
    const InputLink* link = frame->TryGet<InputLink>(entity);
    return link ? GetSentCommand(frame, link->Player, classId) : nullptr;
}

const CommandBase* GetCommand(ThreadFrameView frame, EntityHandle entity, int classId, bool humansOnly) {
    ProfilerScope scope("CommandExtensions.GetCommand");
    if (!humansOnly) return AvatarEx::GetPlayerCommand(frame, entity, classId);
    const InputLink* link = frame->TryGet<InputLink>(entity);
    return link && link->IsInit && link->Player.IsValid() ? GetSentCommand(frame, link->Player, classId) : nullptr;
}

std::vector<PlayerSlot> GetPlayers(Frame& frame) {
    std::vector<PlayerSlot> players;
    for (auto [entity, link] : frame.All<InputLink>())
        if (link->IsInit && !link->IsLeave) players.push_back(link->Player);
    for (auto [user, player] : frame.Resolve(frame.Global()->LinkDict)) players.push_back(player);
    return players;
}

} // namespace CommandExtensions

bool IsDead(ThreadFrameView frame, EntityHandle entity) {
    const CombatFsm* fsm = frame->TryGet<CombatFsm>(entity);
    return !fsm || fsm->State == CombatState::Death;
}

bool MayAct(ThreadFrameView frame, EntityHandle entity, ForbiddenType type) {
    return !FrameExtensions::InBanInteracting(frame) && !ForbiddenSystem::CheckForbiddenAction(frame, entity, type) &&
           !IsDead(frame, entity);
}

} // namespace sim
