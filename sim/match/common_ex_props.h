#pragma once
#include <vector>

#include "sim/model/core.h"
#include "sim/model/perception.h"

// Finds nearby props from the character's cached environment queries. A missing or outdated result is requested again
// and is available in a later tick. Worker slices can call these for the entity that they update: only its own records
// are written.
namespace sim::CommonEx {

// Id of a query: the same parameters give the same id in every tick. range: in whole units; only the low byte is used.
int32_t GenEnvPropQueryId(EntityHandle entity, int32_t range, PropBoxState state, ECollectPropType type);
// Requests a query. Returns false if it is already pending or the entity has no perception.
bool AddEnvPropQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId, EntityHandle target, int32_t range,
                     PropBoxState state, ECollectPropType type);

// Appends the known prop nodes around target (node ids), and for each the unobstructed fraction of the distance and
// whether it is in view; both lists can be null. Returns false if the result is outdated or missing; with `safe`, it is
// then requested again. immediate: searches now instead of in the next tick.
bool GetRangeProps(ThreadFrameView frame, EntityHandle entity, EntityHandle target, int32_t range,
                   std::vector<int32_t>& props, std::vector<FixedNum>* rays, std::vector<Bool32>* fovs,
                   PropBoxState state, ECollectPropType type, bool immediate, bool safe);
// All prop nodes around a point, nearest first. The list must be empty.
void GetRangeProps(ThreadFrameView frame, FixedVector3 pos, FixedNum range, std::vector<int32_t>& list);

} // namespace sim::CommonEx
