#pragma once
#include "sim/commands/command.h"
#include "sim/graphs/sd_events.h"
#include "sim/model/avatar.h"
#include "sim/model/frame_events.h"

namespace sim {

// The player's client shows his character. Only the first one counts.
struct CommandEntityInstantiated : PlayerCommand<CommandEntityInstantiated, 21, SentBy::People> {
    RECORD(CommandEntityInstantiated, ClassId)

    static void Check(Frame& frame, EntityHandle entity) {
        Avatar* avatar = frame.TryGet<Avatar>(entity);
        if (!avatar || avatar->IsInstantiated || !Get(frame, entity)) return;
        avatar->IsInstantiated = true;
        frame.Events.Instantiated(entity);
        SdOnEntityInstantiatedEvent::ExecuteEvent(frame, entity);
    }
};

} // namespace sim
