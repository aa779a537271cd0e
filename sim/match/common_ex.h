#pragma once
#include <vector>

#include "sim/model/core.h"
#include "sim/model/enums.h"

namespace sim {

struct EnvEntity;
struct EnvWidgetInfo;
struct Fruit;
struct TeleportData;

enum class SearchType : uint8_t { None = 0, Player = 1, Npc = 2, Damageable = 4, All = 255 };
ENUM_NAMES(SearchType, None, Player, Npc, Damageable, All)
SIM_FLAGS(SearchType)

// What characters perceive, read from their perception records. A record that is missing or due is asked for anew and
// answers in a later tick. Safe to call from the slice that updates the entity: only its own records are written.
namespace CommonEx {

// Questions in one number each: the same question has the same number in every tick. range: whole units, of which the
// low byte counts.
int32_t GenEnvEntityQueryId(EntityHandle entity, int32_t range, StealthType stealthType, PeculiarType peculiarType);
int32_t GenEnvPropQueryId(EntityHandle entity, int32_t range, PropBoxState state, ECollectPropType type);
int32_t GenEnvWidgetQueryId(EntityHandle entity, int32_t range, EnvWidgetType type);
StealthType GetEnvEntityStealthType(int32_t queryId);
PeculiarType GetEnvEntityPeculiarType(int32_t queryId);
int32_t GetEnvWidgetRange(int32_t queryId);
EnvWidgetType GetEnvWidgetType(int32_t queryId);

// Ask. False: it waits already, or the entity perceives nothing. raycast: look at everyone found too.
bool AddEnvEntityQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId, EntityHandle target,
                       FixedNum radius, FixedNum vertical, FixedNum forward, FixedNum horizontal, bool raycast);
bool AddEnvEntityQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId, EntityHandle target, bool raycast);
bool AddEnvPropQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId, EntityHandle target, int32_t range,
                     PropBoxState state, ECollectPropType type);
bool AddEnvWidgetQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId, EntityHandle target);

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

// Appends the piles of props (node ids) that it knows of around target, and for each the clear part of the way and
// whether it is in view; either may be null. False: the answer is old or there is none. Without safe nothing is asked.
// immediate: looks at once instead of in the next tick.
bool GetRangeProps(ThreadFrameView frame, EntityHandle entity, EntityHandle target, int32_t range,
                   std::vector<int32_t>& props, std::vector<FixedNum>* rays, std::vector<Bool32>* fovs,
                   PropBoxState state, ECollectPropType type, bool immediate, bool safe);
// All piles around a point, the nearest first; list starts empty.
void GetRangeProps(ThreadFrameView frame, FixedVector3 pos, FixedNum range, std::vector<int32_t>& list);

// Teleporters and fruit: fill a record, or try one in one slot of it. 1: not placed, try the next slot; 0: placed, and
// the former one moves on; -1: placed, done.
void PaddingEnvWidgetInfo(ThreadFrameView frame, EnvWidgetInfo& info, FixedNum range, EnvWidgetType type);
void PaddingEnvWidgetInfoWithTeleport(ThreadFrameView frame, EnvWidgetInfo& info, FixedNum range);
void PaddingEnvWidgetInfoWithFruit(ThreadFrameView frame, EnvWidgetInfo& info, FixedNum range);
int8_t PaddingEnvWidgetInfoWithTeleport(ThreadFrameView frame, EntityHandle source, EnvEntity& envEntity,
                                        const TeleportData& teleport);
int8_t PaddingEnvWidgetInfoWithFruit(ThreadFrameView frame, EntityHandle source, EnvEntity& envEntity,
                                     EntityHandle entity, const Fruit& fruit);
FixedNum CalcSqrDistanceToEnvWidget(ThreadFrameView frame, EntityHandle entity, const EnvEntity& envWidget,
                                    EnvWidgetType type);

// A random place that can be walked to; a centre of FixedVector3::MaxValue() is the origin.
FixedVector3 GetRandomPosition(ThreadFrameView frame, EntityHandle entity, FixedVector3 center, FixedNum radius,
                               bool correct, bool isShowLog);

// Fruit of the versus mode. A fruit without a price is a KeyNotFoundError.
int32_t GetFruitPrice(ThreadFrameView frame, int32_t fruitId);
int32_t GetFruitId(ThreadFrameView frame, EntityHandle fruit, EntityHandle generator);
int32_t GetFruitCount(ThreadFrameView frame, EntityHandle entity, int32_t fruitId); // below 1: all kinds
int32_t GetFruitLowestPrice(ThreadFrameView frame);
int32_t CalcFruitValue(ThreadFrameView frame, EntityHandle entity); // of what it carries
EntityHandle GetNearestEnemyWithMostFruits(ThreadFrameView frame, EntityHandle entity, FixedNum range,
                                           StealthType stealthType, PeculiarType peculiarType);
EntityHandle GetNearestFruitsGenerator(ThreadFrameView frame, EntityHandle entity, FixedNum searchRange);
EntityHandle GetNearestFruit(ThreadFrameView frame, EntityHandle entity, FixedNum searchRange);
int32_t GetNearFruitCount(ThreadFrameView frame, EntityHandle entity, FixedNum searchRange);

} // namespace CommonEx
} // namespace sim
