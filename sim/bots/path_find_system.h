#pragma once
#include <memory>
#include <string_view>

#include "sim/model/core.h"

// Walks bots along paths: turns the way that the navigation wants into a bot's input or an NPC's movement.
namespace sim::PathFindSystem {

constexpr std::string_view NavMeshName = "NavMesh";
constexpr AssetId NavAgentId{2}; // NavAgentSettings of every character

void InitPathFindComponent(Frame& frame, EntityHandle entity, int32_t id);
void RemovePathFindComponent(Frame& frame, EntityHandle entity);

// Of the entity's own path finder; false, 0 or the zero vector without one.
bool MoveToTarget(ThreadFrameView frame, EntityHandle entity, FixedVector3 position);
FixedVector3 GetMoveTarget(ThreadFrameView frame, EntityHandle entity);
void StopMove(ThreadFrameView frame, EntityHandle entity);
int32_t GetWaypointCount(ThreadFrameView frame, EntityHandle entity);
FixedVector3 GetWaypoint(ThreadFrameView frame, EntityHandle entity, int32_t index);

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::PathFindSystem
