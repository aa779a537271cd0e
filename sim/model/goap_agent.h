#pragma once
#include <vector>

#include "sim/model/enums.h"
#include "sim/model/links.h"
#include "sim/model/record.h"

namespace sim {

class AISettingsAsset;

// What is known or wanted of the world: flags that are true, flags that are false; the others don't matter.
struct GOAPState {
    EWorldState Negative{};
    EWorldState Positive{};
    RECORD(GOAPState, 1321, Negative, Positive)

    constexpr bool operator==(const GOAPState&) const = default;
    int32_t GetHashCode() const { return int32_t(uint32_t(Negative) * 31 + uint32_t(Positive) + 344999u); }

    void SetFlag(EWorldState flags, bool value) {
        (value ? Positive : Negative) |= flags;
        (value ? Negative : Positive) &= ~flags;
    }
    bool HasPositiveFlag(EWorldState flags) const { return (Positive & flags) == flags; }
    bool HasNegativeFlag(EWorldState flags) const { return (Negative & flags) == flags; }
    // Whether it satisfies all that the other requires, or any of it.
    bool Contains(const GOAPState& t) const { return HasPositiveFlag(t.Positive) && HasNegativeFlag(t.Negative); }
    bool ContainsAny(const GOAPState& t) const {
        return (Positive & t.Positive) != EWorldState::None || (Negative & t.Negative) != EWorldState::None;
    }
    // Both together; where they contradict each other, t counts.
    static GOAPState Merge(const GOAPState& s, const GOAPState& t) {
        EWorldState positive = s.Positive | t.Positive, negative = (s.Negative & ~positive) | t.Negative;
        return {negative, positive & ~negative};
    }
    static GOAPState Remove(const GOAPState& s, const GOAPState& t) {
        return {s.Negative & ~t.Negative, s.Positive & ~t.Positive};
    }
    void ClearFlag(EWorldState flags) {
        Negative &= ~flags;
        Positive &= ~flags;
    }
};

// The planner's state of one bot.
struct GOAPAgent {
    uint8_t CurrentPlanSize = 0;         // actions of Plan that count
    int8_t CurrentActionIndex = 0;       // below 0: none
    int8_t LastProcessedActionIndex = 0; // the current action runs while this is below it
    int32_t ContextGuid = 0;
    FrameListRef<FixedNum> GoalDisableTimes; // seconds left for each goal of the roots; 0: enabled
    AssetRefAIConfig Config;
    std::array<AssetRefGOAPAction, 6> Plan{};
    AssetRefGOAPGoal CurrentGoal;
    std::array<AssetRefGOAPRoot, 4> Roots{};
    FixedNum CurrentActionTime;
    FixedNum CurrentGoalTime;
    FixedNum InterruptionCheckCooldown;
    GOAPState CurrentState; // as it believes the world to be
    GOAPState GoalState;
    RECORD(GOAPAgent, 1327, CurrentPlanSize, CurrentActionIndex, LastProcessedActionIndex, ContextGuid,
           GoalDisableTimes, Config, Plan, CurrentGoal, Roots, CurrentActionTime, CurrentGoalTime,
           InterruptionCheckCooldown, CurrentState, GoalState)

    bool IsSound() const {
        return CurrentPlanSize <= Plan.size() && CurrentActionIndex >= -1 && CurrentActionIndex < int(Plan.size()) &&
               LastProcessedActionIndex >= -1 && LastProcessedActionIndex < int(Plan.size());
    }
    // What its roots list, root by root; something that two of them list comes twice.
    void GetGoalRefs(ThreadFrameView frame, std::vector<AssetRefGOAPGoal>& links) const;
    void GetActionRefs(ThreadFrameView frame, std::vector<AssetRefGOAPAction>& links) const;
    void GetGoals(ThreadFrameView frame, std::vector<const GOAPGoal*>& goals) const;
    void GetActions(ThreadFrameView frame, std::vector<const GOAPAction*>& actions) const;
    const GOAPAction* GetCurrentAction(ThreadFrameView frame) const; // null: none runs
    const AISettingsAsset* GetConfig(ThreadFrameView frame) const;   // null: none
    FixedNum GetInterruptionCheckInterval(ThreadFrameView frame) const;
};

// One per frame.
struct GOAPData {
    AssetRefGOAPHeuristic HeuristicCost;
    RECORD(GOAPData, 1361, HeuristicCost)
};

} // namespace sim
