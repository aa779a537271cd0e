#pragma once
#include "common/enum_names.h"
#include "sim/model/core.h"
#include "sim/model/enum_flags.h"
#include "sim/model/perception.h"

// Finds nearby entities from the character's cached environment queries. A missing or outdated result is requested
// again and is available in a later tick. Worker slices can call these for the entity that they update: only its own
// records are written.
namespace sim {

enum class SearchType : uint8_t { None = 0, Player = 1, Npc = 2, Damageable = 4, All = 255 };
ENUM_NAMES(SearchType, None, Player, Npc, Damageable, All)
SIM_FLAGS(SearchType)

namespace CommonEx {

// Id of a query: the same parameters give the same id in every tick. range: in whole units; only the low byte is used.
int32_t GenEnvEntityQueryId(EntityHandle entity, int32_t range, StealthType stealthType, PeculiarType peculiarType);
StealthType GetEnvEntityStealthType(int32_t queryId);
PeculiarType GetEnvEntityPeculiarType(int32_t queryId);

// Requests a query. Returns false if it is already pending or the entity has no perception. raycast: also test the line
// of sight to each entity found.
bool AddEnvEntityQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId, EntityHandle target,
                       FixedNum radius, FixedNum vertical, FixedNum forward, FixedNum horizontal, bool raycast);
bool AddEnvEntityQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId, EntityHandle target, bool raycast);

// The nearest entity that self knows around target; a null handle if there is none. eliminateMark: ignores damageables
// with this mark. The second overload searches a rectangle aligned to the world's X and Z axes.
EntityHandle GetNearestTarget(ThreadFrameView frame, EntityHandle self, EntityHandle target, SearchType searchType,
                              FixedNum searchRange, StealthType stealthType, PeculiarType peculiarType,
                              int32_t eliminateMark, bool isShowLog);
EntityHandle GetNearestTarget(ThreadFrameView frame, EntityHandle self, EntityHandle target, SearchType searchType,
                              FixedNum searchLength, FixedNum searchWidth, StealthType stealthType,
                              PeculiarType peculiarType, int32_t eliminateMark, bool isShowLog);
int32_t GetNearEnemiesCount(ThreadFrameView frame, EntityHandle self, EntityHandle target, StealthType stealthType,
                            PeculiarType peculiarType);
int32_t GetNearEnemiesCountInRect(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedVector3 size,
                                  StealthType stealthType, PeculiarType peculiarType); // only enemies in view
FixedNum CalcSqrDistanceToPosition(ThreadFrameView frame, EntityHandle entity, FixedVector3 position);
EntityHandle GetNearestEnemyWithMostFruits(ThreadFrameView frame, EntityHandle entity, FixedNum range,
                                           StealthType stealthType, PeculiarType peculiarType);

} // namespace CommonEx
} // namespace sim
