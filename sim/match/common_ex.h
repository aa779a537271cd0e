#pragma once
#include <vector>

#include "sim/model/core.h"
#include "sim/model/enums.h"

namespace sim {

enum class SearchType : uint8_t { None = 0, Player = 1, Npc = 2, Damageable = 4, All = 255 };
ENUM_NAMES(SearchType, None, Player, Npc, Damageable, All)
SIM_FLAGS(SearchType)

// What characters perceive, read from their perception records. A record that is missing or due is asked for anew and
// answers in a later tick.
namespace CommonEx {

// The nearest of what entity knows of around target; a null handle: nobody. eliminateMark: damageables to leave out.
EntityHandle GetNearestTarget(ThreadFrameView frame, EntityHandle self, EntityHandle target, SearchType searchType,
                              FixedNum searchRange, StealthType stealthType, PeculiarType peculiarType,
                              int32_t eliminateMark, bool isShowLog);

// A question about props: what is asked, in one number. range: whole units, at most 255.
int32_t GenEnvPropQueryId(EntityHandle entity, int32_t range, PropBoxState state, ECollectPropType type);
// False: it waits already, or the entity perceives nothing.
bool AddEnvPropQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId, EntityHandle target, int32_t range,
                     PropBoxState state, ECollectPropType type);
// Appends the piles of props (node ids) that it knows of around target, and for each the clear part of the way and
// whether it is in view; either may be null. False: the answer is old or there is none. Without safe nothing is asked.
bool GetRangeProps(ThreadFrameView frame, EntityHandle entity, EntityHandle target, int32_t range,
                   std::vector<int32_t>& props, std::vector<FixedNum>* rays, std::vector<Bool32>* fovs,
                   PropBoxState state, ECollectPropType type, bool immediate, bool safe);

} // namespace CommonEx
} // namespace sim
