#include "sim/bots/goap.h"

#include "common/errors.h"
#include "sim/bots/ai_settings_asset.h"
#include "sim/model/frame.h"

namespace sim {
namespace {

template <class T, class Ref>
const T* Found(AssetRegistry& assets, const Ref& link) {
    if (const T* asset = assets.Find<T>(link)) return asset;
    const SimAsset* other = assets.Find(link.Id);
    if (!other) throw common::ArgumentError("there is no such asset: " + ToText(link));
    throw common::ArgumentError(other->Path + " is a " + std::string(other->ClassName()) +
                                ", which isn't allowed here");
}

} // namespace

void AIActionList::Link(AssetRegistry& assets) {
    Actions.clear();
    for (const AssetRefAIAction& link : Links) Actions.push_back(Found<AIAction>(assets, link));
}

void AIActionList::Run(ThreadFrameView frame, EntityHandle entity, AIContext& context) const {
    for (int32_t i = 0; i < int32_t(Actions.size()); ++i) {
        Actions[size_t(i)]->Update(frame, entity, context);
        i = std::max(Actions[size_t(i)]->NextAction(frame, entity), i);
    }
}

void ReadValue(const common::JsonValue& json, AIActionList& value) { lockstep::ReadValue(json, value.Links); }

void GOAPGoal::InitPlanning(ThreadFrameView, Context, AIContext&, GOAPState& start, GOAPState& target) const {
    start = GOAPState::Merge(start, StartState);
    target = GOAPState::Merge(target, TargetState);
}
bool GOAPGoal::HasFinished(ThreadFrameView, Context context, AIContext&) const {
    return context.Agent->CurrentState.Contains(context.Agent->GoalState);
}
bool GOAPGoal::IsInterruptible(const GOAPAction* current) const {
    if (InterruptionBehavior == EInterruptionBehavior::Never) return false;
    return InterruptionBehavior == EInterruptionBehavior::Always || (current && current->Interruptible);
}

void GOAPDefaultGoal::Loaded(AssetRegistry& assets) {
    GOAPGoal::Loaded(assets);
    for (AIActionList* list : {&OnInitPlanningLinks, &OnActivateLinks, &OnDeactivateLinks}) list->Link(assets);
}
FixedNum GOAPDefaultGoal::GetRelevancy(ThreadFrameView frame, Context context, AIContext& aiContext) const {
    return context.Resolve(Validation, frame, aiContext) ? context.Resolve(Relevancy, frame, aiContext) : FixedNum();
}
void GOAPDefaultGoal::InitPlanning(ThreadFrameView frame, Context context, AIContext& aiContext, GOAPState& start,
                                   GOAPState& target) const {
    GOAPGoal::InitPlanning(frame, context, aiContext, start, target);
    OnInitPlanningLinks.Run(frame, context.Entity, aiContext);
}
void GOAPDefaultGoal::Activate(ThreadFrameView frame, Context context, AIContext& aiContext) const {
    OnActivateLinks.Run(frame, context.Entity, aiContext);
}
void GOAPDefaultGoal::Deactivate(ThreadFrameView frame, Context context, AIContext& aiContext) const {
    OnDeactivateLinks.Run(frame, context.Entity, aiContext);
}
bool GOAPDefaultGoal::HasFinished(ThreadFrameView frame, Context context, AIContext& aiContext) const {
    return GOAPGoal::HasFinished(frame, context, aiContext) || context.Resolve(IsFinished, frame, aiContext);
}
FixedNum GOAPDefaultGoal::GetDisableTime(ThreadFrameView frame, Context context, AIContext& aiContext) const {
    return context.Resolve(DisableTime, frame, aiContext);
}

void GOAPSingleBackValidation::ValidatePlanState(ThreadFrameView frame, EntityHandle entity,
                                                 const GOAPState& stateToValidate, const GOAPState& nextState,
                                                 FixedNum costToNextState,
                                                 std::vector<StateBackValidation>& validatedStates) const {
    GOAPState state = stateToValidate;
    if (ValidatePlanState(frame, entity, state, nextState, costToNextState))
        validatedStates.push_back({state, costToNextState});
}

void GOAPDefaultAction::Loaded(AssetRegistry& assets) {
    GOAPAction::Loaded(assets);
    for (AIActionList* list : {&OnActivateLinks, &OnUpdateLinks, &OnDeactivateLinks}) list->Link(assets);
    if (PlanStateValidationLink.IsValid())
        PlanStateValidation = Found<GOAPBackValidation>(assets, PlanStateValidationLink);
}
bool GOAPDefaultAction::ValidateAction(ThreadFrameView frame, Context context, AIContext& aiContext, const GOAPState&,
                                       FixedNum& cost) const {
    cost = context.Resolve(Validation, frame, aiContext) ? context.Resolve(Cost, frame, aiContext) : FixedNum::Max();
    return cost != FixedNum::Max();
}
void GOAPDefaultAction::ValidatePlanState(ThreadFrameView frame, Context context, AIContext&,
                                          const GOAPState& stateToValidate, const GOAPState& nextState,
                                          FixedNum costToNextState,
                                          std::vector<StateBackValidation>& validatedStates) const {
    PlanStateValidation->ValidatePlanState(frame, context.Entity, stateToValidate, nextState, costToNextState,
                                           validatedStates);
}
void GOAPDefaultAction::Activate(ThreadFrameView frame, Context context, AIContext& aiContext) const {
    OnActivateLinks.Run(frame, context.Entity, aiContext);
}
GOAPAction::EResult GOAPDefaultAction::Update(ThreadFrameView frame, Context context, AIContext& aiContext) const {
    if (context.Resolve(IsDone, frame, aiContext)) return EResult::IsDone;
    if (context.Resolve(IsFailed, frame, aiContext)) return EResult::IsFailed;
    Step(frame, context, aiContext);
    return EResult::Continue;
}
void GOAPDefaultAction::Step(ThreadFrameView frame, Context context, AIContext& aiContext) const {
    OnUpdateLinks.Run(frame, context.Entity, aiContext);
}
void GOAPDefaultAction::Deactivate(ThreadFrameView frame, Context context, AIContext& aiContext) const {
    OnDeactivateLinks.Run(frame, context.Entity, aiContext);
}

namespace {

void ResetStep(ThreadFrameView frame, EntityHandle entity) {
    if (AIAgent* agent = frame->TryGet<AIAgent>(entity)) agent->AIContext = {};
}

} // namespace

void GOAPStepAction::Activate(ThreadFrameView frame, Context context, AIContext& aiContext) const {
    ResetStep(frame, context.Entity);
    GOAPDefaultAction::Activate(frame, context, aiContext);
}
void GOAPStepAction::Deactivate(ThreadFrameView frame, Context context, AIContext& aiContext) const {
    ResetStep(frame, context.Entity);
    GOAPDefaultAction::Deactivate(frame, context, aiContext);
}
void GOAPStepAction::Step(ThreadFrameView frame, Context context, AIContext& aiContext) const {
    AIAgent* agent = frame->TryGet<AIAgent>(context.Entity);
    const std::vector<const AIAction*>& actions = OnUpdateLinks.Actions;
    int32_t count = int32_t(actions.size());
    if (count == 0 || !agent || agent->AIContext.ActionFrame > 0) return;
    int32_t index = agent->AIContext.ActionIndex;
    if (uint32_t(index) >= uint32_t(count)) index = 0;
    actions[size_t(index)]->Update(frame, context.Entity, aiContext);
    int32_t next = actions[size_t(index)]->NextAction(frame, context.Entity);
    if (next < 0) next = index + 1;
    if (next >= count) next = 0;
    agent->AIContext = {actions[size_t(next)]->StepInterval, next};
}

void GOAPRoot::Loaded(AssetRegistry& assets) {
    AIAsset::Loaded(assets);
    Goals.clear();
    Actions.clear();
    for (const AssetRefGOAPGoal& link : GoalRefs) Goals.push_back(Found<GOAPGoal>(assets, link));
    for (const AssetRefGOAPAction& link : ActionRefs) Actions.push_back(Found<GOAPAction>(assets, link));
}

namespace {

template <class T>
void Gather(ThreadFrameView frame, const GOAPAgent& agent, std::vector<T> GOAPRoot::* part, std::vector<T>& all) {
    all.clear();
    for (const AssetRefGOAPRoot& link : agent.Roots)
        if (const GOAPRoot* root = link.IsValid() ? frame->Assets().Find<GOAPRoot>(link) : nullptr)
            all.insert(all.end(), (root->*part).begin(), (root->*part).end());
}

} // namespace

void GOAPAgent::GetGoalRefs(ThreadFrameView frame, std::vector<AssetRefGOAPGoal>& links) const {
    Gather(frame, *this, &GOAPRoot::GoalRefs, links);
}
void GOAPAgent::GetActionRefs(ThreadFrameView frame, std::vector<AssetRefGOAPAction>& links) const {
    Gather(frame, *this, &GOAPRoot::ActionRefs, links);
}
void GOAPAgent::GetGoals(ThreadFrameView frame, std::vector<const GOAPGoal*>& goals) const {
    Gather(frame, *this, &GOAPRoot::Goals, goals);
}
void GOAPAgent::GetActions(ThreadFrameView frame, std::vector<const GOAPAction*>& actions) const {
    Gather(frame, *this, &GOAPRoot::Actions, actions);
}
const GOAPAction* GOAPAgent::GetCurrentAction(ThreadFrameView frame) const {
    bool isRunning = size_t(CurrentActionIndex) < Plan.size() && CurrentActionIndex > LastProcessedActionIndex;
    return isRunning ? frame->Assets().Find<GOAPAction>(Plan[size_t(CurrentActionIndex)]) : nullptr;
}
const AISettingsAsset* GOAPAgent::GetConfig(ThreadFrameView frame) const {
    return Config.IsValid() ? frame->Assets().Find<AISettingsAsset>(Config) : nullptr;
}
FixedNum GOAPAgent::GetInterruptionCheckInterval(ThreadFrameView frame) const {
    const GOAPRoot* root = Roots[0].IsValid() ? frame->Assets().Find<GOAPRoot>(Roots[0]) : nullptr;
    return root ? root->InterruptionCheckInterval : FixedNum();
}

int32_t GOAPDefaultHeuristic::BitmaskDifferenceUInt32(const GOAPState& start, const GOAPState& end) {
    return CountOnesUInt32(uint32_t(end.Positive & ~start.Positive)) +
           CountOnesUInt32(uint32_t(end.Negative & ~start.Negative));
}

} // namespace sim
