#pragma once
#include "common/enum_names.h"
#include "sim/model/core.h"
#include "sim/model/enum_flags.h"
#include "sim/model/perception.h"

// Who is near, from the records of what a character perceives. A record that is missing or due is asked for anew and
// answers in a later tick. Safe to call from the slice that updates the entity: only its own records are written.
namespace sim {

enum class SearchType : uint8_t { None = 0, Player = 1, Npc = 2, Damageable = 4, All = 255 };
ENUM_NAMES(SearchType, None, Player, Npc, Damageable, All)
SIM_FLAGS(SearchType)

namespace CommonEx {

// Questions in one number each: the same question has the same number in every tick. range: whole units, of which the
// low byte counts.
int32_t GenEnvEntityQueryId(EntityHandle entity, int32_t range, StealthType stealthType, PeculiarType peculiarType);
StealthType GetEnvEntityStealthType(int32_t queryId);
PeculiarType GetEnvEntityPeculiarType(int32_t queryId);

// Ask. False: it waits already, or the entity perceives nothing. raycast: look at everyone found too.
bool AddEnvEntityQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId, EntityHandle target,
                       FixedNum radius, FixedNum vertical, FixedNum forward, FixedNum horizontal, bool raycast);
bool AddEnvEntityQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId, EntityHandle target, bool raycast);

// The nearest of what self knows of around target; a null handle: nobody. eliminateMark: damageables to leave out. The
// second form searches a rectangle along the world's X and Z.
EntityHandle GetNearestTarget(ThreadFrameView frame, EntityHandle self, EntityHandle target, SearchType searchType,
                              FixedNum searchRange, StealthType stealthType, PeculiarType peculiarType,
                              int32_t eliminateMark, bool isShowLog);
EntityHandle GetNearestTarget(ThreadFrameView frame, EntityHandle self, EntityHandle target, SearchType searchType,
                              FixedNum searchLength, FixedNum searchWidth, StealthType stealthType,
                              PeculiarType peculiarType, int32_t eliminateMark, bool isShowLog);
int32_t GetNearEnemiesCount(ThreadFrameView frame, EntityHandle self, EntityHandle target, StealthType stealthType,
                            PeculiarType peculiarType);
int32_t GetNearEnemiesCountInRect(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedVector3 size,
                                  StealthType stealthType, PeculiarType peculiarType); // those in view
FixedNum CalcSqrDistanceToPosition(ThreadFrameView frame, EntityHandle entity, FixedVector3 position);
EntityHandle GetNearestEnemyWithMostFruits(ThreadFrameView frame, EntityHandle entity, FixedNum range,
                                           StealthType stealthType, PeculiarType peculiarType);

} // namespace CommonEx
} // namespace sim
