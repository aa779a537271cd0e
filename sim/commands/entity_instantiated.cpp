#include "sim/commands/entity_instantiated.h"

#include "sim/graphs/sd_events.h"
#include "sim/model/avatar.h"
#include "sim/model/frame_events.h"

namespace sim {

void CommandEntityInstantiated::Check(Frame& frame, EntityHandle entity) {
    Avatar* avatar = frame.TryGet<Avatar>(entity);
    if (!avatar || avatar->IsInstantiated || !Get(frame, entity)) return;
    avatar->IsInstantiated = true;
    frame.Events.Instantiated(entity);
    SdOnEntityInstantiatedEvent::ExecuteEvent(frame, entity);
}

} // namespace sim
