#pragma once
#include <memory>
#include <string_view>

#include "sim/model/core.h"

// Moves bots along paths: turns the direction given by navigation into a bot's input or an NPC's movement.
namespace sim::PathFindSystem {

constexpr std::string_view NavMeshName = "NavMesh";
constexpr AssetId NavAgentId{2}; // NavAgentSettings of every character

void InitPathFindComponent(Frame& frame, EntityHandle entity, int32_t id);
void RemovePathFindComponent(Frame& frame, EntityHandle entity);

// These use the entity's pathfinder, and return false, 0 or a zero vector without one.
bool MoveToTarget(ThreadFrameView frame, EntityHandle entity, FixedVector3 position);
FixedVector3 GetMoveTarget(ThreadFrameView frame, EntityHandle entity);
void StopMove(ThreadFrameView frame, EntityHandle entity);
int32_t GetWaypointCount(ThreadFrameView frame, EntityHandle entity);
FixedVector3 GetWaypoint(ThreadFrameView frame, EntityHandle entity, int32_t index);

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::PathFindSystem
