#pragma once
#include <span>

#include "sim/bots/goap.h"

// Drives the planner of one bot at a time: keeps, changes or ends its goal, plans for a new one and runs the plan's
// actions. Times count in the seconds that the caller passes on each update.
namespace sim::GOAPManager {

constexpr int32_t MaxPlanSize = 6;
constexpr int32_t MaxRoots = 4;

void Initialize(Frame& frame, EntityHandle entity, std::span<const GOAPRoot* const> roots, int32_t contextGuid);
void Deinitialize(Frame& frame, EntityHandle entity);
void Update(ThreadFrameView frame, EntityHandle entity, AIAgent& ai, FixedNum deltaTime);
void Update(ThreadFrameView frame, EntityHandle entity, AIAgent& ai, FixedNum deltaTime, AIContext& aiContext);
void StopCurrentGoal(ThreadFrameView frame, EntityHandle entity, AIContext& aiContext);
// The goal can't be chosen for that long; it is stopped when it is the current one.
void SetGoalDisableTime(ThreadFrameView frame, EntityHandle entity, AssetRefGOAPGoal goal, FixedNum time,
                        AIContext& aiContext);
// One for all bots of a session, before they plan. InvalidOperationError for another one later.
void SetCustomHeuristicCost(Frame& frame, const GOAPHeuristic& heuristic);

extern EntityHandle DebugEntity; // whose searches are timed and plans logged
extern bool AllDebug;

} // namespace sim::GOAPManager
