#pragma once
#include "sim/actors/forbidden_system.h"
#include "sim/commands/cached_command.h"
#include "sim/match/frame_extensions.h"

namespace sim {

// Switches to another weapon, which dead characters can do, too. Handled by ComBatFsmSwitch.
struct CommandSwitch : PlayerCommand<CommandSwitch, 13>, CachedCommand<CommandSwitch> {
    int32_t Index = 0; // weapon slot; -1: the next one
    RECORD(CommandSwitch, ClassId, Index)

    static const CommandSwitch* Check(Frame& frame, EntityHandle entity) {
        if (FrameExtensions::InBanInteracting(frame)) return nullptr;
        if (ForbiddenSystem::CheckForbiddenAction(frame, entity, ForbiddenType::SwitchWeapon)) return nullptr;
        const CommandSwitch* command = Get(frame, entity);
        if (command) InitCache(entity);
        return command;
    }
};

} // namespace sim
