#pragma once
#include "sim/commands/command.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/squad_flag.h"

namespace sim {

// Marks a place on the map for the squad, or removes the mark.
struct CommandMark : PlayerCommand<CommandMark, 7, SentBy::Humans> {
    FixedVector3 Point;
    bool IsDelete = false;
    RECORD(CommandMark, ClassId, Point, IsDelete)

    static void Check(Frame& frame, EntityHandle entity) {
        if (FrameExtensions::InBanInteracting(frame)) return;
        const CommandMark* command = Get(frame, entity);
        SquadFlag* squad = frame.TryGet<SquadFlag>(entity);
        if (!command || !squad) return;
        squad->showMark = !command->IsDelete;
        if (!command->IsDelete) squad->MarkPoint = command->Point;
    }
};

} // namespace sim
