#pragma once
#include "sim/model/core.h"
#include "sim/model/perception.h"

// Which teleporters and fruit are near, from the records of what a character perceives. A record that is missing or due
// is asked for anew and answers in a later tick. Safe to call from the slice that updates the entity: only its own
// records are written.
namespace sim {

struct EnvEntity;
struct EnvWidgetInfo;
struct Fruit;
struct TeleportData;

namespace CommonEx {

// Questions in one number each: the same question has the same number in every tick. range: whole units, of which the
// low byte counts.
int32_t GenEnvWidgetQueryId(EntityHandle entity, int32_t range, EnvWidgetType type);
int32_t GetEnvWidgetRange(int32_t queryId);
EnvWidgetType GetEnvWidgetType(int32_t queryId);
// Asks. False: it waits already, or the entity perceives nothing.
bool AddEnvWidgetQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId, EntityHandle target);

// Fill a record, or try one in one slot of it. 1: not placed, try the next slot; 0: placed, and the former one moves
// on; -1: placed, done.
void PaddingEnvWidgetInfo(ThreadFrameView frame, EnvWidgetInfo& info, FixedNum range, EnvWidgetType type);
void PaddingEnvWidgetInfoWithTeleport(ThreadFrameView frame, EnvWidgetInfo& info, FixedNum range);
void PaddingEnvWidgetInfoWithFruit(ThreadFrameView frame, EnvWidgetInfo& info, FixedNum range);
int8_t PaddingEnvWidgetInfoWithTeleport(ThreadFrameView frame, EntityHandle source, EnvEntity& envEntity,
                                        const TeleportData& teleport);
int8_t PaddingEnvWidgetInfoWithFruit(ThreadFrameView frame, EntityHandle source, EnvEntity& envEntity,
                                     EntityHandle entity, const Fruit& fruit);
FixedNum CalcSqrDistanceToEnvWidget(ThreadFrameView frame, EntityHandle entity, const EnvEntity& envWidget,
                                    EnvWidgetType type);

} // namespace CommonEx
} // namespace sim
