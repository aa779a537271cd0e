#pragma once
#include <memory>
#include <span>

#include "sim/model/core.h"

// Takes questions to the perception before the physics step, and answers those that need no physics. The common parts
// of the questions' numbers stand in common_ex_*.h.
namespace sim {

struct CommandEnvEntity;
struct CommandEnvProp;
struct CommandEnvWidget;
struct CommandFovObstacle;
struct EnvPropInfo;
struct EnvPropQuery;

namespace EnvQuerySystem {

std::unique_ptr<lockstep::SystemBase> Create();

constexpr int32_t EnvEntityMask = 0xFF; // the bytes of a question's number
constexpr int32_t EnvRangeMask = 0xFF00;
int32_t GenEnvQueryId(EntityHandle entity, int32_t range, int32_t third, int32_t fourth); // the low byte of each
int32_t GetEnvQueryRange(int32_t queryId);

// As a command asks. False: it waits already, or the entity perceives nothing.
bool AddEnvEntityQuery(ThreadFrameView frame, EntityHandle entity, const CommandEnvEntity& command);
bool AddEnvPropQuery(ThreadFrameView frame, EntityHandle entity, const CommandEnvProp& command);
bool AddEnvWidgetQuery(ThreadFrameView frame, EntityHandle entity, const CommandEnvWidget& command);
void AddFovObstacleQuery(ThreadFrameView frame, EntityHandle entity, const CommandFovObstacle& command);
bool AddFovObstacleQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId);

void UpdateEnvProp(ThreadFrameView frame, EntityHandle entity);   // answers the questions about props that wait
void UpdateEnvWidget(ThreadFrameView frame, EntityHandle entity); // answers anew what has grown old
void CheckEnvProp(ThreadFrameView frame, EntityHandle entity);    // after the physics step: what of it is in view
// props: around the query's target, the nearest first. All zero: no answer.
EnvPropInfo QueryEnvPropInfo(ThreadFrameView frame, EntityHandle entity, int32_t queryId,
                             std::span<const int32_t> props, const EnvPropQuery& query, bool ignoreCollecting,
                             bool isShowLog);

} // namespace EnvQuerySystem
} // namespace sim
