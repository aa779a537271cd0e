#pragma once
#include <span>

#include "sim/bots/goap.h"

// Updates the planner of one bot: ends or replaces its goal, searches a plan, and runs the plan's actions. Times are in
// seconds, and advance by the deltaTime passed to Update. AICoreSystem passes one tick's duration in every third tick,
// so a goal disabled for 0.5 seconds stays so for 1.5 seconds of the battle.
namespace sim::GOAPManager {

constexpr int32_t MaxPlanSize = 6;
constexpr int32_t MaxRoots = 4;

void Initialize(Frame& frame, EntityHandle entity, std::span<const GOAPRoot* const> roots, int32_t contextGuid);
void Deinitialize(Frame& frame, EntityHandle entity);
void Update(ThreadFrameView frame, EntityHandle entity, AIAgent& ai, FixedNum deltaTime);
void Update(ThreadFrameView frame, EntityHandle entity, AIAgent& ai, FixedNum deltaTime, AIContext& aiContext);
void StopCurrentGoal(ThreadFrameView frame, EntityHandle entity, AIContext& aiContext);
// Disables a goal for some time, and stops it if it is the current one.
void SetGoalDisableTime(ThreadFrameView frame, EntityHandle entity, AssetRefGOAPGoal goal, FixedNum time,
                        AIContext& aiContext);
// Sets the heuristic for all bots of a session, before they plan. Throws InvalidOperationError if another one is set.
void SetCustomHeuristicCost(Frame& frame, const GOAPHeuristic& heuristic);

extern EntityHandle DebugEntity; // entity whose searches are timed and whose plans are logged
extern bool AllDebug;

} // namespace sim::GOAPManager
