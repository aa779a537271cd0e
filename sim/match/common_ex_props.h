#pragma once
#include <vector>

#include "sim/model/core.h"
#include "sim/model/perception.h"

// Which props lie near, from the records of what a character perceives. A record that is missing or due is asked for
// anew and answers in a later tick. Safe to call from the slice that updates the entity: only its own records are
// written.
namespace sim::CommonEx {

// Questions in one number each: the same question has the same number in every tick. range: whole units, of which the
// low byte counts.
int32_t GenEnvPropQueryId(EntityHandle entity, int32_t range, PropBoxState state, ECollectPropType type);
// Asks. False: it waits already, or the entity perceives nothing.
bool AddEnvPropQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId, EntityHandle target, int32_t range,
                     PropBoxState state, ECollectPropType type);

// Appends the piles of props (node ids) that it knows of around target, and for each the clear part of the way and
// whether it is in view; either may be null. False: the answer is old or there is none. Without safe nothing is asked.
// immediate: looks at once instead of in the next tick.
bool GetRangeProps(ThreadFrameView frame, EntityHandle entity, EntityHandle target, int32_t range,
                   std::vector<int32_t>& props, std::vector<FixedNum>* rays, std::vector<Bool32>* fovs,
                   PropBoxState state, ECollectPropType type, bool immediate, bool safe);
// All piles around a point, the nearest first; list starts empty.
void GetRangeProps(ThreadFrameView frame, FixedVector3 pos, FixedNum range, std::vector<int32_t>& list);

} // namespace sim::CommonEx
