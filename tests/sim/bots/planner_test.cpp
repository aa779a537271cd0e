#include "common/errors.h"
#include "sim/bots/goap_a_star.h"
#include "sim/bots/goap_manager.h"
#include "sim/model/ai_agent.h"
#include "tests/sim/bots/bots_assets.h"

namespace sim::tests {
namespace {

std::string g_notes; // texts of the test actions that ran, in order

struct TestNote : AIAction {
    std::string Text;
    int32_t Next = NEXT_ACTION_DEFAULT;
    AI_ASSET(TestNote, AIAction, Text, Next)
    void Update(ThreadFrameView, EntityHandle, AIContext&) const override { g_notes += Text + " "; }
    int32_t NextAction(ThreadFrameView, EntityHandle) const override { return Next; }
};

// Drops the condition InAttackRange of an action, at a higher cost.
struct TestDetour : GOAPSingleBackValidation {
    AI_ASSET(TestDetour, GOAPSingleBackValidation)
    bool ValidatePlanState(ThreadFrameView, EntityHandle, GOAPState& state, const GOAPState&,
                           FixedNum& cost) const override {
        state.ClearFlag(EWorldState::InAttackRange);
        cost += 1;
        return true;
    }
};

constexpr EWorldState Flag(int bit) { return EWorldState(1u << bit); }
constexpr GOAPState True(int bit) { return {EWorldState::None, Flag(bit)}; }
constexpr GOAPState False(int bit) { return {Flag(bit), EWorldState::None}; }

TEST(BotWorldState, AFlagIsEitherPositiveOrNegative) {
    GOAPState s = True(1);
    s.SetFlag(Flag(1) | Flag(2), false);
    EXPECT_EQ(s, (GOAPState{Flag(1) | Flag(2), EWorldState::None}));
    EXPECT_EQ(GOAPState::Merge(s, True(1)), (GOAPState{Flag(2), Flag(1)}));
    EXPECT_EQ(GOAPState::Remove(s, True(1)), s); // it contains the opposite
    EXPECT_EQ(GOAPState::Remove(s, False(1)), False(2));
    EXPECT_TRUE(s.Contains(False(2)) && !s.Contains(True(2)) && !False(2).Contains(s) && s.ContainsAny(False(1)));
    EXPECT_EQ(True(31).GetHashCode(), int32_t(0x80000000u + 344999u));
    EXPECT_EQ(False(0).GetHashCode(), (GOAPState{EWorldState::None, EWorldState(31)}).GetHashCode());
}

// Nodes of equal cost have to come in the same order on every peer.
TEST(BotOpenNodes, ComeCheapestFirstAndEqualOnesInAFixedOrder) {
    auto order = [](std::initializer_list<int16_t> costs) {
        GOAPHeap heap(2);
        int32_t key = 0;
        for (int16_t cost : costs) {
            GOAPNode node;
            node.Hash = ++key;
            node.F = cost;
            heap.Push(node);
        }
        std::string keys;
        while (heap.Size() > 0) keys += std::to_string(heap.Pop().Hash);
        return keys;
    };
    EXPECT_EQ(order({5, 3, 4, 1, 2}), "45231");
    EXPECT_EQ(order({1, 1, 1, 1}), "1324");
    EXPECT_EQ(order({2, 1, 1, 2, 1}), "23541");
}

struct BotPlans : BotAssetsTest {
    struct Step {
        const char* Label;
        GOAPState Needs, Gives;
        FixedNum Cost = 1;
        bool IsValid = true;
    };
    // The labels of the actions in the plan found; "-": no plan.
    std::string Plan(const GOAPState& start, const GOAPState& target, std::initializer_list<Step> steps) {
        std::vector<std::unique_ptr<GOAPDefaultAction>> actions;
        GOAPEntityContext context;
        context.Entity = Bot;
        for (const Step& step : steps) {
            auto& action = *actions.emplace_back(std::make_unique<GOAPDefaultAction>());
            action.Label = step.Label;
            action.Conditions = step.Needs;
            action.Effects = step.Gives;
            action.Cost = step.Cost;
            action.Validation = step.IsValid;
            context.Actions.push_back(&action);
        }
        return Labels(m_search.Run(F, context, Context, start, target, nullptr, GOAPManager::MaxPlanSize));
    }
    static std::string Labels(const std::vector<const GOAPAction*>* plan) {
        std::string labels = plan ? "" : "-";
        for (size_t i = 0; plan && i < plan->size(); ++i) labels += (*plan)[i]->Label;
        return labels;
    }
    GOAPAStar m_search;
};

TEST_F(BotPlans, LeadFromTheStartToTheTargetState) {
    const GOAPState none;
    EXPECT_EQ(Plan(True(1), True(1), {{"a", none, True(1)}}), "");
    EXPECT_TRUE(m_search.Statistics.Success);
    EXPECT_EQ(Plan(none, True(1), {}), "-");
    EXPECT_FALSE(m_search.Statistics.Success);
    EXPECT_EQ(Plan(none, True(2), {{"b", True(1), True(2)}, {"a", none, True(1)}}), "ab");
    EXPECT_EQ(Plan(none, False(1), {{"a", none, True(1)}, {"b", none, False(1)}}), "b");
    // The plan with the lowest total cost is chosen, not the shortest one.
    EXPECT_EQ(Plan(none, True(2), {{"a", none, True(1)}, {"b", True(1), True(2)}, {"c", none, True(2), 3}}), "ab");
    EXPECT_EQ(Plan(none, True(2), {{"a", none, True(1), 3}, {"b", True(1), True(2)}, {"c", none, True(2), 3}}), "c");
    // Of actions with equal cost, the one listed later is chosen.
    EXPECT_EQ(Plan(none, True(1), {{"a", none, True(1)}, {"b", none, True(1)}}), "b");
    // Actions that are invalid, or whose cost isn't above 0 or is Max, aren't used.
    EXPECT_EQ(Plan(none, True(1), {{"a", none, True(1), 5}, {"b", none, True(1), 0}, {"c", none, True(1), -1}}), "a");
    EXPECT_EQ(Plan(none, True(1), {{"a", none, True(1), FixedNum::Max()}, {"b", none, True(1), 1, false}}), "-");
    // An action that undoes another part of the target state can't be used.
    const GOAPState both = {Flag(2), Flag(1)};
    EXPECT_EQ(Plan(none, both, {{"a", none, GOAPState::Merge(True(1), True(2))}}), "-");
    EXPECT_EQ(Plan(False(2), both, {{"a", True(2), True(1)}, {"b", none, True(2)}, {"c", none, False(2)}}), "bac");
}

TEST_F(BotPlans, HaveSixActionsAtMost) {
    const Step steps[] = {{"1", {}, True(1)},      {"2", True(1), True(2)}, {"3", True(2), True(3)},
                          {"4", True(3), True(4)}, {"5", True(4), True(5)}, {"6", True(5), True(6)},
                          {"7", True(6), True(7)}};
    auto planTo = [&](int bit) {
        return Plan({}, True(bit), {steps[0], steps[1], steps[2], steps[3], steps[4], steps[5], steps[6]});
    };
    EXPECT_EQ(planTo(6), "123456");
    EXPECT_EQ(planTo(7), "-");
}

TEST_F(BotPlans, ValidationsMayReplaceConditions) {
    const std::string detour = Load(R"("Class": "TestDetour")").Path;
    auto& jump = static_cast<GOAPDefaultAction&>(Load(R"("Class": "GOAPDefaultAction", "Label": "jump",
        "Conditions": {"Positive": "InAttackRange"}, "Effects": {"Positive": "DefeatTarget"},
        "PlanStateValidationLink": ")" + detour + "\""));
    GOAPEntityContext context;
    context.Entity = Bot;
    context.Actions = {&jump};
    EXPECT_EQ(Labels(m_search.Run(F, context, Context, {}, True(1), nullptr, 6)), "jump");
    EXPECT_EQ(m_search.Statistics.PlanStateValidationCalls, 1);
}

// A bot whose goals and actions record their activation ("+") and deactivation ("-").
struct BotGoals : BotAssetsTest {
    GOAPDefaultGoal& Goal(const std::string& name, int wanted, FixedNum relevancy = 1) {
        auto& goal = static_cast<GOAPDefaultGoal&>(Load(R"("Class": "GOAPDefaultGoal", "Label": ")" + name +
                                                        R"(", "OnActivateLinks": [)" + Note("+" + name) +
                                                        R"(], "OnDeactivateLinks": [)" + Note("-" + name) + "]"));
        goal.TargetState = True(wanted);
        goal.Relevancy = relevancy;
        goal.InterruptionBehavior = GOAPInterruptionBehavior::Always;
        m_goals += (m_goals.empty() ? "\"" : ", \"") + goal.Path + "\"";
        return goal;
    }
    GOAPDefaultAction& Action(const std::string& name, const GOAPState& needs, int gives) {
        auto& action = static_cast<GOAPDefaultAction&>(Load(
            R"("Class": "GOAPDefaultAction", "Label": ")" + name + R"(", "OnActivateLinks": [)" + Note("+" + name) +
            R"(], "OnUpdateLinks": [)" + Note(name) + R"(], "OnDeactivateLinks": [)" + Note("-" + name) + "]"));
        action.Conditions = needs;
        action.Effects = True(gives);
        m_actions += (m_actions.empty() ? "\"" : ", \"") + action.Path + "\"";
        return action;
    }
    // Creates an action that records the text, and returns its quoted path as a link.
    std::string Note(const std::string& text, const std::string& more = "") {
        return "\"" + Load(R"("Class": "TestNote", "Text": ")" + text + "\"" + more).Path + "\"";
    }
    void Begin() {
        const auto* root = static_cast<const GOAPRoot*>(
            &Load(R"("Class": "GOAPRoot", "GoalRefs": [)" + m_goals + R"(], "ActionRefs": [)" + m_actions + "]"));
        GOAPManager::Initialize(F, Bot, {&root, 1}, 1);
    }
    std::string Update(FixedNum time = FixedNum::FromRaw(6554)) {
        g_notes.clear();
        Agent().AIInfo.Response -= 3; // as the driver does between two updates
        GOAPManager::Update(F, Bot, Agent(), time);
        return g_notes;
    }
    GOAPAgent& Planner() { return F.Get<GOAPAgent>(Bot); }
    GOAPState& Now() { return Planner().CurrentState; }

    std::string m_goals, m_actions;
};

TEST_F(BotGoals, AreReachedActionByAction) {
    Goal("Win", 2).DisableTime = FixedNum(1);
    GOAPDefaultAction &near = Action("near", {}, 1), &shoot = Action("shoot", True(1), 2);
    Begin();
    EXPECT_EQ(Update(), "+Win +near near ");
    EXPECT_EQ(Planner().CurrentPlanSize, 2);
    EXPECT_EQ(Update(), "near ");
    near.IsDone = near.IsFailed = true; // IsDone takes precedence
    EXPECT_EQ(Update(), "-near ");
    EXPECT_EQ(Now(), True(1)); // by the effects of near
    EXPECT_EQ(Update(), "+shoot shoot ");
    Now().SetFlag(Flag(2), true); // reached without the action
    EXPECT_EQ(Update(), "-shoot -Win ");
    EXPECT_FALSE(Planner().CurrentGoal.IsValid());
    Now().ClearFlag(Flag(2));
    EXPECT_EQ(Update(FixedNum::Half()), "");                   // disabled for a second
    EXPECT_EQ(Update(FixedNum::Half()), "+Win +shoot shoot "); // near still holds
    shoot.IsFailed = true;
    EXPECT_EQ(Update(), "-shoot -Win ");
}

TEST_F(BotGoals, EndWhenThePlanNoLongerHolds) {
    Goal("Win", 3);
    GOAPDefaultAction& near = Action("near", {}, 1);
    Action("aim", True(1), 2);
    Action("shoot", True(2), 3);
    Begin();
    EXPECT_EQ(Update(), "+Win +near near ");
    near.IsDone = true;
    Update();
    Now() = True(2); // the conditions of the next action (aim) no longer hold
    EXPECT_EQ(Update(), "-Win ");
    EXPECT_EQ(Update(), "+Win +shoot shoot ");
}

TEST_F(BotGoals, AreChosenByRelevance) {
    Goal("None", 1, 0);
    Goal("Low", 1, 1);
    Goal("First", 1, 2);
    Goal("Second", 1, 2);
    Goal("Reached", 5, 9).StartState = True(5); // its target is part of its start state
    Goal("Barred", 1, 9).Validation = false;
    Goal("Hopeless", 6, 8);
    Action("act", {}, 1);
    Begin();
    EXPECT_EQ(Update(), ""); // no plan for the most relevant one, which is disabled for half a second
    EXPECT_EQ(Update(), "+First +act act ");
    EXPECT_EQ(Update(), "act ");
    const AssetRefGOAPGoal first = Planner().CurrentGoal;
    GOAPManager::SetGoalDisableTime(F, Bot, first, 1, Context);
    EXPECT_EQ(g_notes, "act -act -First ");
    EXPECT_EQ(Update(), "+Second +act act ");
    Agent().AIInfo.Response = 9; // too early to choose
    GOAPManager::StopCurrentGoal(F, Bot, Context);
    EXPECT_EQ(Update(), "");
}

TEST_F(BotGoals, MayDependOnTheBotsSettings) {
    auto bravery = common::JsonDocument::Parse(R"({"Config": "Bravery", "Default": 1})", "test");
    Goal("Fight", 1).Relevancy.Read(bravery.Root());
    Goal("Hide", 1, 2);
    Action("act", {}, 1);
    Begin();
    EXPECT_EQ(Update(), "+Hide +act act ");
    Planner().Config.Id = Load(R"("Class": "AISettingsAsset", "Values": {"Bravery": 2.5})").Id;
    EXPECT_EQ(Update(), "-act -Hide +Fight +act act ");
}

TEST_F(BotGoals, AreInterruptedByBetterOnesIfAllowed) {
    using enum GOAPInterruptionBehavior;
    GOAPDefaultGoal &calm = Goal("Calm", 1, 2), &rush = Goal("Rush", 2, 1);
    GOAPDefaultAction& rest = Action("rest", {}, 1);
    Action("run", {}, 2);
    Begin();
    struct {
        GOAPInterruptionBehavior Behavior;
        bool Interruptible, GivesWay;
    } cases[] = {
        {Never, true, false}, {Always, false, true}, {BasedOnActions, false, false}, {BasedOnActions, true, true}};
    for (const auto& c : cases) {
        calm.InterruptionBehavior = c.Behavior;
        rest.Interruptible = c.Interruptible;
        rush.Relevancy = FixedNum(1);
        GOAPManager::StopCurrentGoal(F, Bot, Context);
        EXPECT_EQ(Update(), "+Calm +rest rest ");
        rush.Relevancy = FixedNum(3);
        EXPECT_EQ(Update(), c.GivesWay ? "-rest -Calm +Rush +run run " : "rest ") << int(c.Behavior);
    }
}

// A goal that is interrupted while its action only searches a path must not leave movement switched off.
TEST_F(BotGoals, LeaveMovementEnabledWhenInterrupted) {
    Goal("Scout", 1);
    AIActionList& scout = Action("look", {}, 1).OnUpdateLinks;
    scout.Links = {AssetRefAIAction(Load(R"("Class": "SimluateMoveToPosition", "Position": [5, 0, 0])").Id)};
    scout.Link(B.Context.Assets());
    GOAPDefaultGoal& hide = Goal("Hide", 2, 0);
    Action("crouch", {}, 2);
    Begin();
    Update();
    EXPECT_FALSE(Agent().EnableMove);
    hide.Relevancy = FixedNum(2);
    EXPECT_EQ(Update(), "-look -Scout +Hide +crouch crouch ");
    EXPECT_TRUE(Agent().EnableMove);
}

TEST_F(BotGoals, ListActionsThatMaySkipAhead) {
    AIActionList list;
    for (const std::string& link :
         {Note("0", R"(, "Next": 2)"), Note("1"), Note("2"), Note("3", R"(, "Next": 0)"), Note("4")})
        list.Links.push_back(AssetRefAIAction(AssetIdOf(link.substr(1, link.size() - 2))));
    list.Link(B.Context.Assets());
    g_notes.clear();
    list.Run(F, Bot, Context);
    EXPECT_EQ(g_notes, "0 3 4 ");
}

TEST_F(BotGoals, StepThroughActionsOneAtATime) {
    auto& steps = static_cast<GOAPStepAction&>(Load(R"("Class": "GOAPStepAction", "OnUpdateLinks": [)" + Note("0") +
                                                    ", " + Note("1", R"(, "StepInterval": 6)") + ", " +
                                                    Note("2", R"(, "Next": 1)") + "]"));
    GOAPEntityContext context;
    context.Entity = Bot;
    g_notes.clear();
    steps.Activate(F, context, Context);
    for (int i = 0; i < 7; ++i) {
        if (Agent().AIContext.ActionFrame > 0) Agent().AIContext.ActionFrame -= 3;
        steps.Update(F, context, Context);
        g_notes += "| ";
    }
    EXPECT_EQ(g_notes, "0 | | 1 | 2 | | 1 | 2 | ");
    steps.Deactivate(F, context, Context);
    EXPECT_EQ(Agent().AIContext.ActionIndex, 0);
}

struct TestGuess : GOAPHeuristic {
    AI_ASSET(TestGuess, GOAPHeuristic)
    int32_t GetHeuristicCost(const GOAPState&, const GOAPState&) const override { return 0; }
};

TEST_F(BotGoals, ShareOneHeuristic) {
    const auto &one = static_cast<const TestGuess&>(Load(R"("Class": "TestGuess")")),
               &other = static_cast<const TestGuess&>(Load(R"("Class": "TestGuess")"));
    GOAPManager::SetCustomHeuristicCost(F, one);
    GOAPManager::SetCustomHeuristicCost(F, one);
    EXPECT_THROW(GOAPManager::SetCustomHeuristicCost(F, other), common::InvalidOperationError);
}

} // namespace
} // namespace sim::tests
