#pragma once
#include <bit>

#include "sim/bots/ai_action.h"
#include "sim/model/goap_agent.h"

// Goal-oriented action planning (GOAP): the assets that content defines for bots. A root lists goals and actions. A
// goal has a target world state and a relevancy; an action has conditions, effects, a cost, and the AI actions that
// carry it out. All bots share these assets; the state of one bot is in its components.
namespace sim {

class AISettingsAsset;
class GOAPAction;
class GOAPGoal;

// What the planner reads of one bot during one update.
struct GOAPEntityContext {
    EntityHandle Entity;
    GOAPAgent* Agent = nullptr;
    const AISettingsAsset* Config = nullptr;
    const AIBlackboardComponent* Blackboard = nullptr;
    std::vector<const GOAPGoal*> Goals; // of all its roots, in order
    std::vector<const GOAPAction*> Actions;

    template <class T>
    T Resolve(const AIValueParam<T>& param, ThreadFrameView frame, AIContext& context) const {
        return param.Resolve(frame, Entity, Blackboard, Config, context);
    }
};

// A list of AI actions. In content: "OnUpdateLinks": [{"Class": "MoveToPosition", ...}, "Planners/Common|Reload"]
struct AIActionList {
    std::vector<AssetRefAIAction> Links;
    std::vector<const AIAction*> Actions; // resolved from Links, in the same order

    void Link(AssetRegistry& assets);
    // Runs the actions in order. If NextAction of one returns a later index, the actions up to and including it are
    // skipped.
    void Run(ThreadFrameView frame, EntityHandle entity, AIContext& context) const;
};
void ReadValue(const common::JsonValue& json, AIActionList& value);

// When a more relevant goal may replace a running one. BasedOnActions: while the running action is Interruptible.
enum class GOAPInterruptionBehavior : int32_t { Never, Always, BasedOnActions };
ENUM_NAMES(GOAPInterruptionBehavior, Never, Always, BasedOnActions)

class GOAPGoal : public AIAsset {
  public:
    using EInterruptionBehavior = GOAPInterruptionBehavior;

    std::string Label;
    GOAPState StartState; // facts assumed for planning, besides the bot's current state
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
    AIValueParam<FixedNum> DisableTime; // for which it can't be chosen again, in seconds as counted by GOAPManager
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

// A state that replaces the one that an action requires, and the cost to get from it to the next state.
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
// For validations that return at most one state.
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
    bool Interruptible = false; // whether a BasedOnActions goal may be replaced while this runs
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

// Runs one AI action of its update list at a time, then waits for the StepInterval of the next one.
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
    FixedNum InterruptionCheckInterval = FixedNum::Half(); // not used by the planner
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
// Number of flags that `end` requires and `start` lacks.
int32_t BitmaskDifferenceUInt32(const GOAPState& start, const GOAPState& end);
inline int32_t BitmaskDifferenceUInt64(const GOAPState& start, const GOAPState& end) {
    return BitmaskDifferenceUInt32(start, end);
}
constexpr int32_t CountOnesUInt32(uint32_t x) { return std::popcount(x); }
constexpr int32_t CountOnesUInt64(uint64_t x) { return std::popcount(x); }
} // namespace GOAPDefaultHeuristic

} // namespace sim
