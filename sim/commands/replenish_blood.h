#pragma once
#include "sim/commands/command.h"
#include "sim/model/combat_fsm.h"

namespace sim {

// Heals from the healing bottle; not possible when downed. Handled by ComBatFsmReplenishBlood.
struct CommandReplenishBlood : PlayerCommand<CommandReplenishBlood, 11> {
    RECORD(CommandReplenishBlood, ClassId)

    static const CommandReplenishBlood* Check(Frame& frame, EntityHandle entity) {
        if (!MayAct(frame, entity, ForbiddenType::ReplenishBlood)) return nullptr;
        return frame.Get<CombatFsm>(entity).State == CombatState::Fall ? nullptr : Get(frame, entity);
    }
};

} // namespace sim
