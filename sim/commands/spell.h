#pragma once
#include "sim/commands/command.h"

namespace sim {

// Casts the ability. Handled by AbilityMainSystem.
struct CommandSpell : PlayerCommand<CommandSpell, 12> {
    FixedVector2 Direction;
    RECORD(CommandSpell, ClassId, Direction)

    void Bound() { Direction = Bounded(Direction); }
    static const CommandSpell* Check(Frame& frame, EntityHandle entity) {
        return MayAct(frame, entity, ForbiddenType::ActiveSkills) ? Get(frame, entity) : nullptr;
    }
};

} // namespace sim
