#include "sim/model/common_container.h"
#include "tests/sim/graphs/graphs_frame.h"
#include "tests/sim/nodes/nodes_battle.h"

// Graph nodes for control flow and arithmetic.
using namespace sim;
using namespace sim::tests;

namespace {

TEST(FlowNodes, Branches) {
    auto upgrade = [](NodeBattle& b) { b.Get<Knapsack>(b.Me).CanUpgradeProp = true; };
    auto reload = [](NodeBattle& b) { b.Get<CombatFsm>(b.Me).State = CombatState::Reload; };
    auto noFsm = [](NodeBattle& b) { b.Frame.Remove<CombatFsm>(b.Me); };
    auto killed = [](NodeBattle& b) { b.Frame.Add<CommonContainer>(b.Me)->Killer = b.Other; };
    auto killerGone = [](NodeBattle& b) {
        b.Frame.Add<CommonContainer>(b.Me)->Killer = b.Other;
        b.Frame.Destroy(b.Other);
    };
    auto rifle = [](NodeBattle& b) { b.Get<WeaponContainer>(b.Me).Default.WeaponId = 1021; };
    auto hidden = [](NodeBattle& b) { b.Get<AvatarInvisible>(b.Me).IsInvisible = true; };
    auto cannotHide = [](NodeBattle& b) { b.Frame.Remove<AvatarInvisible>(b.Me); };
    auto bullets = [](NodeBattle& b) { b.Get<Knapsack>(b.Me).BulletBagVal = 1; };
    CheckSeen({
        {R"("Class": "SdBranchInt")", "True Next"},
        {R"("Class": "SdBranchInt", "ValueA": 2, "ValueB": 2, "Op": "LTE")", "True Next"},
        {R"("Class": "SdBranchInt", "ValueA": 2, "ValueB": 2, "Op": "GT")", "False Next"},
        {R"("Class": "SdBranchInt", "ValueA": -3, "ValueB": 2, "Op": "LT")", "True Next"},
        {R"("Class": "SdBranchInt", "ValueA": 2, "ValueB": 2, "Op": "NOE")", "False Next"},
        {R"("Class": "SdBranchFp", "ValueA": 1.5, "ValueB": 1.25, "Op": "GTE")", "True"},
        {R"("Class": "SdBranchInt2")", "False Next"},
        {R"("Class": "SdBranchInt2", "IsEqual": true)", "True Next"},
        {R"("Class": "SdBranchInt2", "Value": 3, "Value2": 1, "InputValue2": 3, "IsEqual": true)", "True Next"},
        {R"("Class": "SdBranchInt2", "Value": 3)", "True Next"},
        {R"("Class": "SdBranchMapName", "Name1": "small", "Name3": "Small")", "True Next"},
        {R"("Class": "SdBranchMapName", "Name1": "small")", "False Next"},
        {R"("Class": "SdBranchModel", "Model": "Battle")", "True Next"},
        {R"("Class": "SdBranchModel", "Model": "Versus")", "False Next"},
        {R"("Class": "SdBranchKeyName")", "True"},
        {R"("Class": "SdBranchKeyName", "ValueA": "Hit", "ValueB": "hit")", "False"},
        {R"("Class": "SdCheckCount")", "False"},
        {R"("Class": "SdCheckExistsEntity")", "True"},
        {R"("Class": "SdCheckExistsEntity", "Target": "test.Nobody")", "False"},
        {R"("Class": "SdCheckCombatFsm", "InputState": "Aim|Reload")", "True 3", nullptr, reload},
        {R"("Class": "SdCheckCombatFsm", "InputState": "Idle")", "False 3", nullptr, reload},
        {R"("Class": "SdCheckCombatFsm", "InputState": "Idle")", "False 0", nullptr, noFsm},
        {R"("Class": "SdCheckCanUpgrade")", "True", nullptr, upgrade},
        {R"("Class": "SdCheckCanUpgrade", "Target": "test.Other")", "False", nullptr, upgrade},
        {R"("Class": "SdCheckHarmSource", "HarmInfo": "test.Harm", "Source2": "Weapon", "Include": true)", "True"},
        {R"("Class": "SdCheckHarmSource", "HarmInfo": "test.Harm", "Source2": "Weapon")", "False"},
        {R"("Class": "SdCheckHarmSource", "HarmInfo": "test.Harm")", "True"},
        {R"("Class": "SdEliminateHarmSource", "HarmInfo": "test.Harm", "HarmSource": "Weapon")", "False"},
        {R"("Class": "SdEliminateHarmSource", "HarmInfo": "test.Harm", "HarmSource": "Buff")", "True"},
        {R"("Class": "SdCheckDamageableKiller")", "True other", nullptr, killed},
        {R"("Class": "SdCheckDamageableKiller")", "False other", nullptr, killerGone},
        {R"("Class": "SdCheckDamageableKiller")", "False none"},
        {R"("Class": "SdCheckWeaponType", "Type2": "Rifle")", "True", nullptr, rifle},
        {R"("Class": "SdCheckWeaponType", "Type2": "Pistol")", "False", nullptr, rifle},
        {R"("Class": "SdAvatarInvisible")", "True Next 0 0", nullptr, hidden},
        {R"("Class": "SdAvatarInvisible")", "False Next 0 0"},
        {R"("Class": "SdAvatarInvisible")", "Next 0 0", nullptr, cannotHide},
        {R"("Class": "SdHasAllProp")", "False"},
        {R"("Class": "SdHasAllProp", "Props": "3001")", "True", nullptr, bullets},
        {R"("Class": "SdHasAllProp", "Props": "3001,2001")", "False", nullptr, bullets},
    });
}

TEST(FlowNodes, DetectsRepeatedHarm) {
    NodeBattle b;
    b.Node(R"("Class": "SdCauseHarm", "HarmInfo": "test.Harm", "Target": "test.Other", "Duration": 30, "Key": 7)");
    constexpr const char* Check = R"("Class": "SdCheckRepetitionHarm", "Target": "test.Other", "Key": )";
    EXPECT_EQ(b.ResultOf(std::string(Check) + "7"), "True");
    EXPECT_EQ(b.ResultOf(std::string(Check) + "8"), "False");
    EXPECT_EQ(b.ResultOf(std::string(Check) + "0"), "False");
    EXPECT_EQ(b.ResultOf(std::string(Check) + R"(0, "InputKey": 7, "Source": "test.Other")"), "False");
}

TEST(FlowNodes, ThresholdsSelectTheLink) {
    NodeBattle b;
    auto band = [&](int value, const char* thresholds) {
        return b.ResultOf(R"("Class": "SdCheckInt", "Value": )" + std::to_string(value) + thresholds);
    };
    constexpr const char* Rising = R"(, "Val1": 10, "Val2": 20, "Val3": 30)";
    EXPECT_EQ(band(10, Rising), "Next0 Next");
    EXPECT_EQ(band(11, Rising), "Next1 Next");
    EXPECT_EQ(band(20, Rising), "Next1 Next");
    EXPECT_EQ(band(25, Rising), "Next2 Next");
    EXPECT_EQ(band(31, Rising), "Next3 Next");
    EXPECT_EQ(band(15, R"(, "Val1": 20, "Val2": 10, "Val3": 30)"), "Next0 Next");
    EXPECT_EQ(band(25, R"(, "Val1": 20, "Val2": 10, "Val3": 30)"), "Next3 Next");
    EXPECT_EQ(band(18, R"(, "Val1": 10, "Val2": 20, "Val3": 20)"), "Next1 Next");
    EXPECT_EQ(band(25, R"(, "Val1": 10, "Val2": 20, "Val3": 15)"), "Next3 Next");
}

// Runs a graph once through a game event, and returns the texts of its steps.
std::vector<std::string> RunOnce(const std::string& nodes) {
    GraphFrame f({R"("event": {"Class": "SdGameEvent", "KeyName": "go", "Next": "node"}, )" + nodes});
    EntityHandle entity = f.Entity();
    f.Add(entity, 1);
    SdGameEvent::ExecuteEvent(f.Frame, entity, "go", false);
    return f.Seen();
}
using Texts = std::vector<std::string>;

TEST(FlowNodes, Loops) {
    constexpr const char* Steps = R"(, "Deal": "deal", "Next": "next"},
        "deal": {"Class": "TestStep", "Text": "deal"}, "next": {"Class": "TestStep", "Text": "next"})";
    auto loop = [&](const char* node) { return RunOnce(R"("node": {"Class": )" + std::string(node) + Steps); };
    EXPECT_EQ(loop(R"("SdForeachNum", "Count": 2)"), (Texts{"deal", "deal", "next"}));
    EXPECT_EQ(loop(R"("SdForeachNum", "Count": -1)"), Texts{"next"});
    EXPECT_EQ(loop(R"("SdForeachNum")"), Texts{});
    EXPECT_EQ(loop(R"("SdForeach")"), Texts{});
    EXPECT_EQ(RunOnce(R"("node": {"Class": "SdRandomChoose", "count": 2, "items": "5,6", "Next": "each"},
        "each": {"Class": "SdForeachIntList", "Collection": "node.results", "Deal": "deal", "Next": "wrong kind"},
        "deal": {"Class": "TestStep", "Text": "item", "Value": "each.CurrItem"},
        "wrong kind": {"Class": "SdForeach", "Collection": "node.results", "Next": "deal"})"),
              (Texts{"item=5", "item=6"}));
}

TEST(FlowNodes, ASequenceContinuesAfterQuit) {
    GraphFrame f({R"("event": {"Class": "SdGameEvent", "KeyName": "go", "Next": "all"},
        "all": {"Class": "SdSequence", "Children": ["first", "quit", "last"]},
        "first": {"Class": "TestStep", "Text": "first"}, "quit": {"Class": "SdQuit"},
        "last": {"Class": "TestStep", "Text": "last"},
        "end": {"Class": "SdRemoveStateDevEvent", "Next": "removed"},
        "removed": {"Class": "TestStep", "Text": "removed"})"});
    EntityHandle entity = f.Entity();
    f.Add(entity, 1);
    SdGameEvent::ExecuteEvent(f.Frame, entity, "go", false);
    EXPECT_EQ(f.Seen(), (Texts{"first", "removed", "last"}));
    SdGameEvent::ExecuteEvent(f.Frame, entity, "go", false);
    EXPECT_EQ(f.Seen(), Texts{});
}

TEST(FlowNodes, ASequenceEndsWithItsEntity) {
    GraphFrame f({R"("event": {"Class": "SdGameEvent", "KeyName": "go", "Next": "kill"},
        "kill": {"Class": "TestStep", "Text": "kill", "Next": "all"},
        "all": {"Class": "SdSequence", "Children": ["wrong"]}, "wrong": {"Class": "TestStep", "Text": "wrong"})"});
    EntityHandle entity = f.Entity();
    f.Add(entity, 1);
    TestStep::Does["kill"] = [](const SdContext& context) { context.F.Destroy(context.Entity); };
    SdGameEvent::ExecuteEvent(f.Frame, entity, "go", false);
    EXPECT_EQ(f.Seen(), Texts{"kill"});
}

TEST(FlowNodes, Intervals) {
    struct Case {
        const char* Fields;
        Texts Expected; // ticks; the graph starts at 100 and runs until 140
    };
    for (const Case& c : {
             Case{R"("IntervalTime": 10, "DelayTime": 5, "ExecuteNum": 2)", {"106", "116"}},
             Case{"\"ExecuteNum\": 3", {"101", "131"}},
             Case{R"("IntervalTime": 0, "InputDelayTime": 7)", {"108"}},
             Case{R"("StartTime": 120, "InputIntervalTime": 10)", {"121", "131"}},
         }) {
        GraphFrame f({R"("loop": {"Class": "SdLoopEvent", "Interval": 1, "Next": "node"},
            "node": {"Class": "SdDelayIntervalExecute", "Deal": "deal", )" +
                      std::string(c.Fields) + R"(}, "deal": {"Class": "TestStep", "Text": "deal"})"});
        f.To(100);
        f.Add(f.Entity(), 1);
        Texts ticks;
        while (f.Frame.Number() < 140) {
            f.To(f.Frame.Number() + 1);
            if (!f.Seen().empty()) ticks.push_back(std::to_string(f.Frame.Number()));
        }
        EXPECT_EQ(ticks, c.Expected) << c.Fields;
    }
}

TEST(MathNodes, Compute) {
    CheckSeen({
        {R"("Class": "SdMathInt", "ValueA": 7, "ValueB": 0, "Operation": "Divide")", "7"},
        {R"("Class": "SdMathInt", "ValueA": -7, "ValueB": 2, "Operation": "Divide")", "-3"},
        {R"("Class": "SdMathInt", "ValueA": -2147483648, "ValueB": -1, "Operation": "Divide")", "-2147483648"},
        {R"("Class": "SdMathInt", "ValueA": -7, "ValueB": 2, "Operation": "Surplus")", "-1"},
        {R"("Class": "SdMathInt", "ValueA": 7, "ValueB": 0, "Operation": "Surplus")", "7"},
        {R"("Class": "SdMathInt", "ValueA": 65536, "ValueB": 65537, "Operation": "Multi")", "65536"},
        {R"("Class": "SdMathInt", "ValueA": 7, "ValueB": 9, "Operation": "Minus")", "-2"},
        {R"("Class": "SdMathInt", "ValueA": 7, "ValueB": 9, "Operation": 7)", "0"},
        {R"("Class": "SdMathFP", "ValueA": 1.5, "ValueB": 0.5, "Op": "Multi")", "0.75"},
        {R"("Class": "SdMathFP", "ValueA": 1.5, "Op": "Divide")", "0"},
        {R"("Class": "SdMathFP", "ValueA": 1.5, "Op": "Surplus")", "1.5"},
        {R"("Class": "SdMathFP", "ValueA": -1.75, "ValueB": 0.5, "Op": "Surplus")", "-0.25"},
        {R"("Class": "SdMathFP", "ValueA": -1.75, "ValueB": 0.5, "Op": "Max")", "0.5"},
        {R"("Class": "SdMathV2", "ValueA": [1, 2], "ValueB": [3, 5], "Op": "Minus")", "(-2, -3)"},
        {R"("Class": "SdMathV3", "ValueA": [0, 0, -4], "ValueB": [3, 5, 1], "Op": "Normalized")", "(0, 0, -1)"},
    });
}

} // namespace
