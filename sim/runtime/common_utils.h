#pragma once
#include "sim/model/core.h"

// The mark by which entities are removed at the end of the tick, and the numbers of an entity's effects.
namespace sim::CommonUtils {

bool IsRemove(ThreadFrameView frame, EntityHandle entity);
// Ends the target's graphs and marks it; the source, or whoever was noted as its killer, hears of it. Once per target.
void Remove(Frame& frame, EntityHandle target, EntityHandle source);
int32_t EffectInstId(ThreadFrameView frame, EntityHandle entity); // the next one, from 1

} // namespace sim::CommonUtils
