/*
 * Looks up the command of a given class for an entity or player in one frame. The entity lookups
 * resolve the player through the InputLink and end in the same scan of that player's commands;
 * GetCommand hands classes outside its list to AvatarEx.
 */
#include "sim/match/command_extensions.h"

#include "sim/match/avatar_ex.h"
#include "sim/model/frame.h"
#include "sim/model/input_link.h"

namespace sim::CommandExtensions {

const CommandBase* GetPlayerCommand(ThreadFrameView frame, PlayerSlot player, int classId) {
    // The first match wins, so a later command of the same class is ignored.
    for (const auto& command : frame->PlayerCommands(player))
        if (command->TypeId() == classId) return command.get();
    return nullptr;
}

const CommandBase* GetLinkCommand(ThreadFrameView frame, EntityHandle entity, int classId) {
    const InputLink* link = frame->TryGet<InputLink>(entity);
    return link ? GetPlayerCommand(frame, link->Player, classId) : nullptr;
}

const CommandBase* GetCommand(ThreadFrameView frame, EntityHandle entity, int classId) {
    ProfilerScope scope("CommandExtensions.GetCommand");
    switch (classId) {
    // Only a human sends these.
    case CommandEntityInstantiated::ClassId:
    case CommandTest::ClassId:
    case CommandDiscardProp::ClassId:
    case CommandMark::ClassId:
    case CommandCue::ClassId:
    case CommandSurrender::ClassId:
    case CommandRebirth::ClassId: {
        const InputLink* link = frame->TryGet<InputLink>(entity);
        // A link counts only once it is initialised with a valid slot; otherwise the result is
        // null, without falling back to AvatarEx.
        return link && link->IsInit && link->Player.IsValid() ? GetPlayerCommand(frame, link->Player, classId)
                                                              : nullptr;
    }
    default:
        return AvatarEx::GetPlayerCommand(frame, entity, classId);
    }
}

} // namespace sim::CommandExtensions
