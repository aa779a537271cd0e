#pragma once
#include <bit>

#include "sim/bots/ai_action.h"
#include "sim/model/goap_agent.h"

// What bots want and can do, as content describes it. A root lists goals and actions; a goal names the world state that
// it wants and how much it matters now; an action names what it needs and brings about, what it costs, and the AI
// actions that do the work. Shared by all bots; what one bot does with them lies in its components.
namespace sim {

class AISettingsAsset;
class GOAPAction;
class GOAPGoal;

// What the planner looks at for one bot during one update.
struct GOAPEntityContext {
    EntityHandle Entity;
    GOAPAgent* Agent = nullptr;
    const AISettingsAsset* Config = nullptr;
    const AIBlackboardComponent* Blackboard = nullptr;
    std::vector<const GOAPGoal*> Goals; // of its roots, in order
    std::vector<const GOAPAction*> Actions;

    template <class T>
    T Resolve(const AIValueParam<T>& param, ThreadFrameView frame, AIContext& context) const {
        return param.Resolve(frame, Entity, Blackboard, Config, context);
    }
};

// AI actions by their links. "OnUpdateLinks": [{"Class": "MoveToPosition", ...}, "Planners/Common|Reload"]
struct AIActionList {
    std::vector<AssetRefAIAction> Links;
    std::vector<const AIAction*> Actions; // in the same order

    void Link(AssetRegistry& assets);
    // All in order; an action may name a later one to go on behind.
    void Run(ThreadFrameView frame, EntityHandle entity, AIContext& context) const;
};
void ReadValue(const common::JsonValue& json, AIActionList& value);

// When a better goal may take a running one's place.
enum class GOAPInterruptionBehavior : int32_t { Never, Always, BasedOnActions };
ENUM_NAMES(GOAPInterruptionBehavior, Never, Always, BasedOnActions)

class GOAPGoal : public AIAsset {
  public:
    using EInterruptionBehavior = GOAPInterruptionBehavior;

    std::string Label;
    GOAPState StartState; // assumed beside what the bot knows
    GOAPState TargetState;
    EInterruptionBehavior InterruptionBehavior{};
    AI_FIELDS(GOAPGoal, AIAsset, Label, StartState, TargetState, InterruptionBehavior)

    using Context = const GOAPEntityContext&;
    virtual FixedNum GetRelevancy(ThreadFrameView, Context, AIContext&) const { return 1; }
    virtual void InitPlanning(ThreadFrameView frame, Context context, AIContext& aiContext, GOAPState& start,
                              GOAPState& target) const;
    virtual void Activate(ThreadFrameView, Context, AIContext&) const {}
    virtual void Deactivate(ThreadFrameView, Context, AIContext&) const {}
    virtual bool HasFinished(ThreadFrameView frame, Context context, AIContext& aiContext) const;
    virtual FixedNum GetDisableTime(ThreadFrameView, Context, AIContext&) const { return 0; }
    bool IsInterruptible(const GOAPAction* current) const;
};

class GOAPDefaultGoal : public GOAPGoal {
  public:
    AIValueParam<bool> Validation = true;
    AIValueParam<FixedNum> Relevancy = FixedNum(1);
    AIValueParam<FixedNum> DisableTime;
    AIActionList OnInitPlanningLinks, OnActivateLinks, OnDeactivateLinks;
    AIValueParam<bool> IsFinished;
    AI_ASSET(GOAPDefaultGoal, GOAPGoal, Validation, Relevancy, DisableTime, OnInitPlanningLinks, OnActivateLinks,
             OnDeactivateLinks, IsFinished)

    void Loaded(AssetRegistry& assets) override;
    FixedNum GetRelevancy(ThreadFrameView frame, Context context, AIContext& aiContext) const override;
    void InitPlanning(ThreadFrameView frame, Context context, AIContext& aiContext, GOAPState& start,
                      GOAPState& target) const override;
    void Activate(ThreadFrameView frame, Context context, AIContext& aiContext) const override;
    void Deactivate(ThreadFrameView frame, Context context, AIContext& aiContext) const override;
    bool HasFinished(ThreadFrameView frame, Context context, AIContext& aiContext) const override;
    FixedNum GetDisableTime(ThreadFrameView frame, Context context, AIContext& aiContext) const override;
};

// A state to use in place of the one that an action would need, and what it costs to get from there to the next.
struct StateBackValidation {
    GOAPState ValidatedState;
    FixedNum CostToNextState;
};
class GOAPBackValidation : public AIAsset {
  public:
    AI_FIELDS(GOAPBackValidation, AIAsset)
    virtual void ValidatePlanState(ThreadFrameView frame, EntityHandle entity, const GOAPState& stateToValidate,
                                   const GOAPState& nextState, FixedNum costToNextState,
                                   std::vector<StateBackValidation>& validatedStates) const = 0;
};
// For validations with at most one answer.
class GOAPSingleBackValidation : public GOAPBackValidation {
  public:
    AI_FIELDS(GOAPSingleBackValidation, GOAPBackValidation)
    void ValidatePlanState(ThreadFrameView frame, EntityHandle entity, const GOAPState& stateToValidate,
                           const GOAPState& nextState, FixedNum costToNextState,
                           std::vector<StateBackValidation>& validatedStates) const final;

  protected:
    virtual bool ValidatePlanState(ThreadFrameView, EntityHandle, GOAPState&, const GOAPState&, FixedNum&) const {
        return false;
    }
};

class GOAPAction : public AIAsset {
  public:
    enum class EResult : int32_t { Continue, IsDone, IsFailed };

    std::string Label;
    GOAPState Conditions, Effects;
    bool Interruptible = false; // while it runs, goals that go by their actions may be replaced
    AI_FIELDS(GOAPAction, AIAsset, Label, Conditions, Effects, Interruptible)

    using Context = const GOAPEntityContext&;
    virtual bool UsePlanStateValidation() const = 0;
    virtual bool ValidateAction(ThreadFrameView, Context, AIContext&, const GOAPState& /*start*/,
                                FixedNum& cost) const {
        cost = 1;
        return true;
    }
    virtual void ValidatePlanState(ThreadFrameView, Context, AIContext&, const GOAPState& /*stateToValidate*/,
                                   const GOAPState& /*nextState*/, FixedNum /*costToNextState*/,
                                   std::vector<StateBackValidation>& /*validatedStates*/) const {}
    virtual void Activate(ThreadFrameView, Context, AIContext&) const {}
    virtual EResult Update(ThreadFrameView, Context, AIContext&) const { return EResult::Continue; }
    virtual void Deactivate(ThreadFrameView, Context, AIContext&) const {}
};

class GOAPDefaultAction : public GOAPAction {
  public:
    AIValueParam<bool> Validation = true;
    AIValueParam<FixedNum> Cost = FixedNum(1);
    AssetRefGOAPBackValidation PlanStateValidationLink;
    AIActionList OnActivateLinks, OnUpdateLinks, OnDeactivateLinks;
    AIValueParam<bool> IsDone, IsFailed;
    AI_ASSET(GOAPDefaultAction, GOAPAction, Validation, Cost, PlanStateValidationLink, OnActivateLinks, OnUpdateLinks,
             OnDeactivateLinks, IsDone, IsFailed)

    void Loaded(AssetRegistry& assets) override;
    bool UsePlanStateValidation() const override { return PlanStateValidation != nullptr; }
    bool ValidateAction(ThreadFrameView frame, Context context, AIContext& aiContext, const GOAPState& start,
                        FixedNum& cost) const override;
    void ValidatePlanState(ThreadFrameView frame, Context context, AIContext& aiContext,
                           const GOAPState& stateToValidate, const GOAPState& nextState, FixedNum costToNextState,
                           std::vector<StateBackValidation>& validatedStates) const override;
    void Activate(ThreadFrameView frame, Context context, AIContext& aiContext) const override;
    EResult Update(ThreadFrameView frame, Context context, AIContext& aiContext) const override;
    void Deactivate(ThreadFrameView frame, Context context, AIContext& aiContext) const override;

  protected:
    virtual void Step(ThreadFrameView frame, Context context, AIContext& aiContext) const;

  private:
    const GOAPBackValidation* PlanStateValidation = nullptr;
};

// Runs one AI action of its update list at a time; the next one waits for its StepInterval.
class GOAPStepAction : public GOAPDefaultAction {
  public:
    AI_ASSET(GOAPStepAction, GOAPDefaultAction)
    void Activate(ThreadFrameView frame, Context context, AIContext& aiContext) const override;
    void Deactivate(ThreadFrameView frame, Context context, AIContext& aiContext) const override;

  protected:
    void Step(ThreadFrameView frame, Context context, AIContext& aiContext) const override;
};

class GOAPRoot : public AIAsset {
  public:
    std::string Label;
    FixedNum InterruptionCheckInterval = FixedNum::Half();
    std::vector<AssetRefGOAPGoal> GoalRefs;
    std::vector<AssetRefGOAPAction> ActionRefs;
    AI_ASSET(GOAPRoot, AIAsset, Label, InterruptionCheckInterval, GoalRefs, ActionRefs)

    void Loaded(AssetRegistry& assets) override;
    std::vector<const GOAPGoal*> Goals;
    std::vector<const GOAPAction*> Actions;
};

// Estimates how far a state is from the start, in whole units of cost.
class GOAPHeuristic : public AIAsset {
  public:
    AI_FIELDS(GOAPHeuristic, AIAsset)
    virtual int32_t GetHeuristicCost(const GOAPState& start, const GOAPState& end) const = 0;
};
namespace GOAPDefaultHeuristic {
// How many flags `end` requires that `start` lacks.
int32_t BitmaskDifferenceUInt32(const GOAPState& start, const GOAPState& end);
inline int32_t BitmaskDifferenceUInt64(const GOAPState& start, const GOAPState& end) {
    return BitmaskDifferenceUInt32(start, end);
}
constexpr int32_t CountOnesUInt32(uint32_t x) { return std::popcount(x); }
constexpr int32_t CountOnesUInt64(uint64_t x) { return std::popcount(x); }
} // namespace GOAPDefaultHeuristic

} // namespace sim
