#pragma once
#include "sim/commands/command.h"

namespace sim {

// Fills the weapon in hand. CombatFsmReload goes on from here.
struct CommandReload : PlayerCommand<CommandReload, 10> {
    RECORD(CommandReload, ClassId)

    static const CommandReload* Check(Frame& frame, EntityHandle entity) {
        return MayAct(frame, entity, ForbiddenType::ReloadBullet) ? Get(frame, entity) : nullptr;
    }
};

} // namespace sim
