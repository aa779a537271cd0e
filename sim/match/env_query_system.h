#pragma once
#include <memory>
#include <span>

#include "sim/model/core.h"

// Submits environment queries before the physics step, and answers those that need no physics. The query ids are
// defined in common_ex_*.h.
namespace sim {

struct CommandEnvEntity;
struct CommandEnvProp;
struct CommandEnvWidget;
struct CommandFovObstacle;
struct EnvPropInfo;
struct EnvPropQuery;

namespace EnvQuerySystem {

std::unique_ptr<lockstep::SystemBase> Create();

constexpr int32_t EnvEntityMask = 0xFF;  // byte of a query id that holds the entity's index
constexpr int32_t EnvRangeMask = 0xFF00; // byte of a query id that holds the range
int32_t GenEnvQueryId(EntityHandle entity, int32_t range, int32_t third, int32_t fourth); // packs the low byte of each
int32_t GetEnvQueryRange(int32_t queryId);

// Request a query from a player's command. Return false if it is already pending or the entity has no perception.
bool AddEnvEntityQuery(ThreadFrameView frame, EntityHandle entity, const CommandEnvEntity& command);
bool AddEnvPropQuery(ThreadFrameView frame, EntityHandle entity, const CommandEnvProp& command);
bool AddEnvWidgetQuery(ThreadFrameView frame, EntityHandle entity, const CommandEnvWidget& command);
void AddFovObstacleQuery(ThreadFrameView frame, EntityHandle entity, const CommandFovObstacle& command);
// Requests the query, or repeats it if it is known. Returns false if the entity has no perception.
bool AddFovObstacleQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId);

void UpdateEnvProp(ThreadFrameView frame, EntityHandle entity);   // answers pending prop queries
void UpdateEnvWidget(ThreadFrameView frame, EntityHandle entity); // refreshes outdated results
// After the physics step: reads the line-of-sight results.
void CheckEnvProp(ThreadFrameView frame, EntityHandle entity);
// props: prop nodes around the query's target, nearest first. Returns all zero if there is no result.
EnvPropInfo QueryEnvPropInfo(ThreadFrameView frame, EntityHandle entity, int32_t queryId,
                             std::span<const int32_t> props, const EnvPropQuery& query, bool ignoreCollecting,
                             bool isShowLog);

} // namespace EnvQuerySystem
} // namespace sim
