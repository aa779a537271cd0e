#pragma once
#include "sim/model/core.h"
#include "sim/model/perception.h"

// Finds nearby teleporters and fruit from the character's cached environment queries. A missing or outdated result is
// requested again and is available in a later tick. Worker slices can call these for the entity that they update: only
// its own records are written.
namespace sim {

struct EnvEntity;
struct EnvWidgetInfo;
struct Fruit;
struct TeleportData;

namespace CommonEx {

// Id of a query: the same parameters give the same id in every tick. range: in whole units; only the low byte is used.
int32_t GenEnvWidgetQueryId(EntityHandle entity, int32_t range, EnvWidgetType type);
int32_t GetEnvWidgetRange(int32_t queryId);
EnvWidgetType GetEnvWidgetType(int32_t queryId);
// Requests a query. Returns false if it is already pending or the entity has no perception.
bool AddEnvWidgetQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId, EntityHandle target);

// Fill a query result with the nearest widgets in range.
void PaddingEnvWidgetInfo(ThreadFrameView frame, EnvWidgetInfo& info, FixedNum range, EnvWidgetType type);
void PaddingEnvWidgetInfoWithTeleport(ThreadFrameView frame, EnvWidgetInfo& info, FixedNum range);
void PaddingEnvWidgetInfoWithFruit(ThreadFrameView frame, EnvWidgetInfo& info, FixedNum range);
// Try to insert one widget into one slot. Return 1: not inserted, try the next slot; 0: inserted, the previous content
// moves to the next slot; -1: inserted, done.
int8_t PaddingEnvWidgetInfoWithTeleport(ThreadFrameView frame, EntityHandle source, EnvEntity& envEntity,
                                        const TeleportData& teleport);
int8_t PaddingEnvWidgetInfoWithFruit(ThreadFrameView frame, EntityHandle source, EnvEntity& envEntity,
                                     EntityHandle entity, const Fruit& fruit);
FixedNum CalcSqrDistanceToEnvWidget(ThreadFrameView frame, EntityHandle entity, const EnvEntity& envWidget,
                                    EnvWidgetType type);

} // namespace CommonEx
} // namespace sim
