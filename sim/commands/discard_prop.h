#pragma once
#include "sim/commands/command.h"
#include "sim/match/frame_extensions.h"

namespace sim {

// Discards a prop from the backpack. Handled by KnapsackSystem.
struct CommandDiscardProp : PlayerCommand<CommandDiscardProp, 5, SentBy::Humans> {
    int32_t PropId = 0;
    int32_t Val = 0; // amount
    RECORD(CommandDiscardProp, ClassId, PropId, Val)

    static const CommandDiscardProp* Check(Frame& frame, EntityHandle entity) {
        return FrameExtensions::InGaming(frame) && !IsDead(frame, entity) ? Get(frame, entity) : nullptr;
    }
};

} // namespace sim
