#pragma once
#include <vector>

#include "common/enum_names.h"
#include "sim/model/enum_flags.h"
#include "sim/model/links.h"
#include "sim/model/record.h"

namespace sim {

enum class EWorldState : uint32_t {
    None = 0,
    Idle = 1u << 0,
    DefeatTarget = 1u << 1,
    InAttackRange = 1u << 2,
    InPickRange = 1u << 3,
    InSafeRange = 1u << 4,
    InHealth = 1u << 5,
    InSpellRange = 1u << 6,
    CastSpell = 1u << 7,
    CollectDone = 1u << 8,
    InSafeArea = 1u << 9,
    RandomMoveDone = 1u << 10,
    ReloadDone = 1u << 11,
    SwitchDone = 1u << 12,
    AimDone = 1u << 13,
    UseTacticalProp = 1u << 14,
    AmbushDone = 1u << 15,
    State16 = 1u << 16,
    State17 = 1u << 17,
    State18 = 1u << 18,
    State19 = 1u << 19,
    State20 = 1u << 20,
    State21 = 1u << 21,
    State22 = 1u << 22,
    State23 = 1u << 23,
    State24 = 1u << 24,
    State25 = 1u << 25,
    State26 = 1u << 26,
    State27 = 1u << 27,
    State28 = 1u << 28,
    State29 = 1u << 29,
    Patrol = 1u << 30,
    Death = 1u << 31,
};
ENUM_NAMES(EWorldState, None, Idle, DefeatTarget, InAttackRange, InPickRange, InSafeRange, InHealth, InSpellRange,
           CastSpell, CollectDone, InSafeArea, RandomMoveDone, ReloadDone, SwitchDone, AimDone, UseTacticalProp,
           AmbushDone, State16, State17, State18, State19, State20, State21, State22, State23, State24, State25,
           State26, State27, State28, State29, Patrol, Death)
SIM_FLAGS(EWorldState)

class AISettingsAsset;

// A set of known or required world flags: Positive must be true, Negative must be false, all others don't matter.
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
    // Whether this state satisfies all (Contains) or any (ContainsAny) of the flags of t.
    bool Contains(const GOAPState& t) const { return HasPositiveFlag(t.Positive) && HasNegativeFlag(t.Negative); }
    bool ContainsAny(const GOAPState& t) const {
        return (Positive & t.Positive) != EWorldState::None || (Negative & t.Negative) != EWorldState::None;
    }
    // Union of both. Where they contradict each other, t wins.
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

// The GOAP planner's state of one bot.
struct GOAPAgent {
    uint8_t CurrentPlanSize = 0;         // number of valid actions in Plan
    int8_t CurrentActionIndex = 0;       // index in Plan; below 0: none
    int8_t LastProcessedActionIndex = 0; // the current action is running while this is below CurrentActionIndex
    int32_t ContextGuid = 0;
    FrameListRef<FixedNum> GoalDisableTimes; // planner time until each goal is enabled again, in seconds; 0: enabled
    AssetRefAIConfig Config;
    std::array<AssetRefGOAPAction, 6> Plan{};
    AssetRefGOAPGoal CurrentGoal;
    std::array<AssetRefGOAPRoot, 4> Roots{};
    FixedNum CurrentActionTime;
    FixedNum CurrentGoalTime;
    FixedNum InterruptionCheckCooldown;
    GOAPState CurrentState; // the bot's view of the world
    GOAPState GoalState;
    RECORD(GOAPAgent, 1327, CurrentPlanSize, CurrentActionIndex, LastProcessedActionIndex, ContextGuid,
           GoalDisableTimes, Config, Plan, CurrentGoal, Roots, CurrentActionTime, CurrentGoalTime,
           InterruptionCheckCooldown, CurrentState, GoalState)

    bool IsWithinLimits() const {
        return CurrentPlanSize <= Plan.size() && CurrentActionIndex >= -1 && CurrentActionIndex < int(Plan.size()) &&
               LastProcessedActionIndex >= -1 && LastProcessedActionIndex < int(Plan.size());
    }
    // Goals and actions of the agent's roots, root by root. One that is in two roots appears twice.
    void GetGoalRefs(ThreadFrameView frame, std::vector<AssetRefGOAPGoal>& links) const;
    void GetActionRefs(ThreadFrameView frame, std::vector<AssetRefGOAPAction>& links) const;
    void GetGoals(ThreadFrameView frame, std::vector<const GOAPGoal*>& goals) const;
    void GetActions(ThreadFrameView frame, std::vector<const GOAPAction*>& actions) const;
    const GOAPAction* GetCurrentAction(ThreadFrameView frame) const; // null: no action is running
    const AISettingsAsset* GetConfig(ThreadFrameView frame) const;   // null: no config
    FixedNum GetInterruptionCheckInterval(ThreadFrameView frame) const;
};

// Singleton: one per frame.
struct GOAPData {
    AssetRefGOAPHeuristic HeuristicCost;
    RECORD(GOAPData, 1361, HeuristicCost)
};

} // namespace sim
