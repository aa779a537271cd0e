#include "sim/bots/goap_manager.h"

#include <algorithm>
#include <optional>

#include "sim/bots/ai_core_system.h"
#include "sim/bots/goap_a_star.h"
#include "sim/model/frame.h"
#include "sim/model/log_utils.h"
#include "sim/runtime/simple_frame.h"

namespace sim::GOAPManager {
namespace {

constexpr FixedNum DisabledWithoutPlan = FixedNum::Half();   // seconds
constexpr FixedNum DisabledAfterCooldown = FixedNum(1) / 10; // seconds

const GOAPHeuristic* HeuristicOf(ThreadFrameView frame) {
    const GOAPData* data = frame->CountOf<GOAPData>() == 0 ? nullptr : frame->Singleton<GOAPData>();
    return data && data->HeuristicCost.IsValid() ? frame->Assets().Find<GOAPHeuristic>(data->HeuristicCost) : nullptr;
}

// One update of a bot's planner. Its buffers are thread-local and reused, to avoid allocations.
class Planner {
  public:
    Planner(ThreadFrameView frame, EntityHandle entity, AIContext& aiContext)
        : m_frame(frame), m_aiContext(aiContext), m_context(Scratch()), m_agent(frame->Get<GOAPAgent>(entity)) {
        m_context.Entity = entity;
        m_context.Agent = &m_agent;
        m_context.Config = m_agent.GetConfig(frame);
        m_context.Blackboard = frame->TryGet<AIBlackboardComponent>(entity);
        m_agent.GetGoals(frame, m_context.Goals);
        m_agent.GetActions(frame, m_context.Actions);
        if (m_agent.CurrentGoal.IsValid())
            for (const GOAPGoal* goal : m_context.Goals)
                if (goal->Id == m_agent.CurrentGoal.Id) m_goal = goal;
        m_action = m_agent.GetCurrentAction(frame);
    }

    void Update(AIAgent& ai, FixedNum deltaTime) {
        for (FixedNum& time : DisableTimes()) time = Max(0, time - deltaTime);
        if (m_goal) {
            m_agent.InterruptionCheckCooldown = Max(m_agent.InterruptionCheckCooldown - deltaTime, 0);
            if (m_goal->HasFinished(m_frame, m_context, m_aiContext)) {
                Log("Goal [{2}] finished, Stop current goal", m_goal->Label);
                StopGoal();
            }
            if (m_goal && (m_agent.InterruptionCheckCooldown > FixedNum(0) || !m_goal->IsInterruptible(m_action)))
                return UpdateGoal(deltaTime);
        }
        if (ai.AIInfo.Response <= 0) {
            FindNewGoal();
            ai.AIInfo.Response = AICoreSystem::MaxResponse;
        }
        if (m_goal) UpdateGoal(deltaTime);
    }

    void StopGoal() {
        StopAction();
        // An AI action that only searches a path switches movement off. The next goal needs it.
        if (AIAgent* ai = m_frame->TryGet<AIAgent>(m_context.Entity)) ai->EnableMove = true;
        if (m_goal) {
            m_goal->Deactivate(m_frame, m_context, m_aiContext);
            Log("Goal [{2}] deactivated", m_goal->Label);
            FixedNum time = m_goal->GetDisableTime(m_frame, m_context, m_aiContext);
            if (time > FixedNum(0)) Disable(*m_goal, time);
        }
        m_agent.CurrentGoal = {};
        m_agent.CurrentActionTime = m_agent.CurrentGoalTime = 0;
        ForgetPlan();
        m_goal = nullptr;
        m_action = nullptr;
    }

    void Disable(const GOAPGoal& goal, FixedNum time) {
        auto found = std::find(m_context.Goals.begin(), m_context.Goals.end(), &goal);
        FrameList<FixedNum> times = DisableTimes();
        if (size_t index = size_t(found - m_context.Goals.begin()); index < size_t(times.Count()))
            times[int(index)] = time;
    }
    const GOAPEntityContext& Context() const { return m_context; }

  private:
    static GOAPEntityContext& Scratch() {
        thread_local GOAPEntityContext context;
        return context;
    }
    FrameList<FixedNum> DisableTimes() const { return m_frame->Resolve(m_agent.GoalDisableTimes); }
    const GOAPAction* ActionAt(int index) const {
        if (size_t(index) >= m_agent.Plan.size()) return nullptr; // snapshots from peers may hold any index
        AssetId id = m_agent.Plan[size_t(index)].Id;
        for (const GOAPAction* action : m_context.Actions)
            if (action->Id == id) return action;
        return nullptr;
    }
    void ForgetPlan() {
        m_agent.LastProcessedActionIndex = m_agent.CurrentActionIndex = -1;
        m_agent.CurrentPlanSize = 0;
    }
    template <class T>
    void Log(std::string_view text, const T& what) const {
        if (LogUtils::EnableAIInfo())
            AICoreSystem::LogAI(common::Format("[{0}][Entity_{1}]GOAP: " + std::string(text), m_frame->Number(),
                                               m_context.Entity.Index, what));
    }

    void FindNewGoal() {
        FrameList<FixedNum> times = DisableTimes();
        if (times.Count() < int(m_context.Goals.size())) {
            LogUtils::AIError(common::Format("[{0}][Entity_{1}]GOAP: Goal disable times list is too small!",
                                             m_frame->Number(), m_context.Entity.Index));
            while (times && times.Count() < int(m_context.Goals.size())) times.Add(0);
        }
        const GOAPGoal* best = nullptr;
        FixedNum highest = FixedNum::Min();
        for (size_t i = 0; i < m_context.Goals.size(); ++i) {
            const GOAPGoal& goal = *m_context.Goals[i];
            if (int(i) < times.Count() && times[int(i)] > FixedNum(0)) continue;
            if (GOAPState::Merge(m_agent.CurrentState, goal.StartState).Contains(goal.TargetState)) continue;
            FixedNum relevancy = goal.GetRelevancy(m_frame, m_context, m_aiContext);
            if (relevancy <= FixedNum(0) || relevancy <= highest) continue;
            highest = relevancy;
            best = &goal;
        }
        if (!best || best == m_goal) return;
        Log("New best goal found: [{2}]", best->Label);

        GOAPState start = m_agent.CurrentState, target;
        best->InitPlanning(m_frame, m_context, m_aiContext, start, target);
        thread_local GOAPAStar searcher;
        bool isWatched = AllDebug || (DebugEntity && m_context.Entity == DebugEntity);
        const std::vector<const GOAPAction*>* plan;
        {
            std::optional<StopwatchBlock> watch;
            if (isWatched) watch.emplace("GOAP: Backward A* search");
            plan = searcher.Run(m_frame, m_context, m_aiContext, start, target, HeuristicOf(m_frame), MaxPlanSize);
        }
        if (LogUtils::EnableAIInfo()) Log("Search data - {2}", ToText(searcher.Statistics));
        if (!plan) {
            Log("Failed to find plan for goal [{2}]", best->Label);
            Disable(*best, Max(DisabledWithoutPlan, m_agent.InterruptionCheckCooldown + DisabledAfterCooldown));
            return;
        }
        if (m_goal) StopGoal();
        m_goal = best;
        m_action = nullptr;
        m_agent.CurrentGoal = AssetRefGOAPGoal(best->Id);
        m_agent.CurrentActionTime = m_agent.CurrentGoalTime = 0;
        ForgetPlan();
        m_agent.CurrentState = start;
        m_agent.GoalState = target;
        for (const GOAPAction* action : *plan) m_agent.Plan[m_agent.CurrentPlanSize++] = AssetRefGOAPAction(action->Id);
        if (isWatched && LogUtils::EnableAIInfo()) {
            std::string text = common::Format("Plan FOUND. Size: {0} More...", int(plan->size()));
            for (size_t i = 0; i < plan->size(); ++i)
                text += common::Format("\nAction {0}: {1}", int(i + 1), (*plan)[i]->Label);
            Log("{2}", text);
        }
        m_goal->Activate(m_frame, m_context, m_aiContext);
        Log("Goal [{2}] activated", m_goal->Label);
    }

    void StartNextAction() {
        while (m_agent.CurrentActionIndex < int(m_agent.CurrentPlanSize) - 1) {
            m_agent.LastProcessedActionIndex = m_agent.CurrentActionIndex;
            const GOAPAction* next = ActionAt(++m_agent.CurrentActionIndex);
            if (!next || !m_agent.CurrentState.Contains(next->Conditions)) return StopGoal();
            if (m_agent.CurrentState.Contains(next->Effects)) continue; // its effects hold already
            m_action = next;
            m_action->Activate(m_frame, m_context, m_aiContext);
            Log("Action [{2}] activated", m_action->Label);
            m_agent.CurrentActionTime = 0;
            return;
        }
    }

    void UpdateGoal(FixedNum deltaTime) {
        if (m_action && m_agent.CurrentState.Contains(m_action->Effects)) StopAction();
        if (!m_action) {
            if (m_agent.CurrentPlanSize == 0) {
                if (m_goal) m_agent.CurrentGoalTime += deltaTime;
                return;
            }
            StartNextAction();
            if (!m_action) {
                if (!m_goal) return;
                Log("Plan execution failed: Probably last action is finished but goal is not satisfied (state might "
                    "change during execution). Goal: [{2}]",
                    m_goal->Label);
                return StopGoal();
            }
        }
        switch (m_action->Update(m_frame, m_context, m_aiContext)) {
        case GOAPAction::EResult::IsDone:
            Log("Action [{2}] Done, Stop current action", m_action->Label);
            m_agent.CurrentState = GOAPState::Merge(m_agent.CurrentState, m_action->Effects);
            StopAction();
            break;
        case GOAPAction::EResult::IsFailed:
            Log("Action [{2}] Failed, Stop current goal", m_action->Label);
            StopGoal();
            break;
        case GOAPAction::EResult::Continue:
            break;
        }
        m_agent.CurrentActionTime += deltaTime;
        if (m_goal) m_agent.CurrentGoalTime += deltaTime;
    }

    void StopAction() {
        if (!m_action) return;
        int current = m_agent.CurrentActionIndex;
        if (current < 0 || m_agent.Plan[size_t(current)].Id != m_action->Id) { // the goal has been stopped already
            SimLog::Error("[{0}][Entity_{1}]GOAP: Trying to stop action [{2}] that isn't currently active.",
                          m_frame->Number(), m_context.Entity.Index, m_action->Label);
            return;
        }
        m_action->Deactivate(m_frame, m_context, m_aiContext);
        m_agent.LastProcessedActionIndex = int8_t(current);
        Log("Action [{2}] deactivated", m_action->Label);
        m_action = nullptr;
    }

    ThreadFrameView m_frame;
    AIContext& m_aiContext;
    GOAPEntityContext& m_context;
    GOAPAgent& m_agent;
    const GOAPGoal* m_goal = nullptr;
    const GOAPAction* m_action = nullptr; // the running action; null: none
};

} // namespace

EntityHandle DebugEntity;
bool AllDebug = false;

void Initialize(Frame& frame, EntityHandle entity, std::span<const GOAPRoot* const> roots, int32_t contextGuid) {
    GOAPAgent& agent = frame.Get<GOAPAgent>(entity);
    size_t goals = 0;
    for (size_t i = 0; i < roots.size() && i < MaxRoots; ++i) {
        agent.Roots[i] = AssetRefGOAPRoot(roots[i]->Id);
        goals += roots[i]->GoalRefs.size();
    }
    agent.ContextGuid = contextGuid;
    frame.Free(agent.GoalDisableTimes);
    frame.Allocate(agent.GoalDisableTimes, int(goals));
    for (size_t i = 0; i < goals; ++i) frame.Resolve(agent.GoalDisableTimes).Add(0);
    agent.CurrentActionIndex = agent.LastProcessedActionIndex = -1;
}

void Deinitialize(Frame& frame, EntityHandle entity) {
    GOAPAgent* agent = frame.TryGet<GOAPAgent>(entity);
    if (!agent) return;
    agent->Roots = {};
    frame.Free(agent->GoalDisableTimes);
}

void Update(ThreadFrameView frame, EntityHandle entity, AIAgent& ai, FixedNum deltaTime) {
    AIContext aiContext;
    Update(frame, entity, ai, deltaTime, aiContext);
}
void Update(ThreadFrameView frame, EntityHandle entity, AIAgent& ai, FixedNum deltaTime, AIContext& aiContext) {
    Planner(frame, entity, aiContext).Update(ai, deltaTime);
}

void StopCurrentGoal(ThreadFrameView frame, EntityHandle entity, AIContext& aiContext) {
    Planner(frame, entity, aiContext).StopGoal();
}

void SetGoalDisableTime(ThreadFrameView frame, EntityHandle entity, AssetRefGOAPGoal goal, FixedNum time,
                        AIContext& aiContext) {
    if (!goal.IsValid()) return;
    Planner planner(frame, entity, aiContext);
    if (frame->Get<GOAPAgent>(entity).CurrentGoal == goal) planner.StopGoal();
    for (const GOAPGoal* each : planner.Context().Goals)
        if (each->Id == goal.Id) return planner.Disable(*each, time);
}

void SetCustomHeuristicCost(Frame& frame, const GOAPHeuristic& heuristic) {
    GOAPData* data = frame.Singleton<GOAPData>();
    if (!data) data = frame.Add<GOAPData>(frame.Create());
    if (data->HeuristicCost.IsValid() && data->HeuristicCost.Id != heuristic.Id)
        throw common::InvalidOperationError(
            "Heuristic cost calculation has to be same for all GOAP agents. Setting custom heuristic cost must be "
            "called before GOAPManager.Initilize method.");
    data->HeuristicCost = AssetRefGOAPHeuristic(heuristic.Id);
}

} // namespace sim::GOAPManager
