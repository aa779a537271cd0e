/*
 * Keeps an entity's removal flag, killer and effect id counter in its components, where graph
 * nodes and other code reach them through these functions.
 */
#include "sim/runtime/common_utils.h"

#include "sim/graphs/sd_events.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/common_container.h"
#include "sim/model/effect.h"
#include "sim/model/frame.h"

namespace sim::CommonUtils {

bool IsRemove(ThreadFrameView frame, EntityHandle entity) {
    const CommonContainer* common = frame->TryGet<CommonContainer>(entity);
    return common && common->IsRemove;
}

void Remove(Frame& frame, EntityHandle target, EntityHandle source) {
    CommonContainer& common = frame.Get<CommonContainer>(target);
    if (common.IsRemove) return;
    // A given source replaces the recorded killer.
    if (source)
        common.Killer = source;
    else
        source = common.Killer;
    // Raised before the graphs are ended and the flag is set, so handlers still find the target's
    // state in place.
    if (frame.Exists(source)) OnKillDamageableEvent::ExecuteEvent(frame, source, target);
    StateDevSystem::RemoveAllStateDev(frame, target);
    common.IsRemove = true;
}

int32_t EffectInstId(ThreadFrameView frame, EntityHandle entity) {
    return ++frame->Get<EffectContainer>(entity).InstId;
}

} // namespace sim::CommonUtils
