#pragma once
#include "sim/model/core.h"

// Marks entities for removal at the end of the tick, and assigns effect instance ids.
namespace sim::CommonUtils {

bool IsRemove(ThreadFrameView frame, EntityHandle entity);
// Ends the target's graphs and marks it for removal. Raises the removal event for the source, or else for the recorded
// killer. Further calls for the same target do nothing.
void Remove(Frame& frame, EntityHandle target, EntityHandle source);
int32_t EffectInstId(ThreadFrameView frame, EntityHandle entity); // returns the next id, from 1

} // namespace sim::CommonUtils
