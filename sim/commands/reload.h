#pragma once
#include "sim/commands/command.h"

namespace sim {

// Reloads the weapon in hand. Handled by CombatFsmReload.
struct CommandReload : PlayerCommand<CommandReload, 10> {
    RECORD(CommandReload, ClassId)

    static const CommandReload* Check(Frame& frame, EntityHandle entity) {
        return MayAct(frame, entity, ForbiddenType::ReloadBullet) ? Get(frame, entity) : nullptr;
    }
};

} // namespace sim
