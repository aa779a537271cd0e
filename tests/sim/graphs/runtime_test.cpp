#include <gtest/gtest.h>

#include "common/log.h"
#include "sim/model/combat_fsm.h"
#include "tests/sim/graphs/graphs_frame.h"

// Instances, dispatch and timing of state graphs.
using namespace sim;
using sim::tests::GraphFrame;
using sim::tests::TestStep;
using Texts = std::vector<std::string>;

namespace {

// The texts that a graph records, each with its tick: "106 a".
Texts Ticks(GraphFrame& f, int to) {
    Texts all;
    while (f.Frame.Number() < to) {
        f.To(f.Frame.Number() + 1);
        for (const std::string& text : f.Seen()) all.push_back(std::to_string(f.Frame.Number()) + " " + text);
    }
    return all;
}

TEST(StateDev, NodesRunOnTheirTicks) {
    struct Case {
        const char* Event;
        Texts Expected; // started at tick 100, watched to 170
    };
    for (const Case& c : {
             Case{R"("Class": "OnSdDelayExecutionEvent", "DelayTime": 5, "ExecuteNum": 3, "ExecutionEnd": "end")",
                  {"106 run", "136 run", "166 run", "166 end"}},
             Case{R"("Class": "OnSdDelayExecutionEvent", "ExecutionEnd": "end")", {"101 run", "101 end"}},
             Case{R"("Class": "OnSdDelayExecutionEvent", "DelayTime": -1)", {}},
             Case{R"("Class": "SdLoopEvent", "Interval": 30, "Remainder": 7)", {"127 run", "157 run"}},
             Case{R"("Class": "SdLoopEvent", "Interval": 30, "Remainder": 99)", {"119 run", "149 run"}},
             Case{R"("Class": "SdLoopEvent", "Interval": 0)", {}},
         }) {
        GraphFrame f({"\"event\": {" + std::string(c.Event) + R"(, "Next": "run"},
            "run": {"Class": "TestStep", "Text": "run"}, "end": {"Class": "TestStep", "Text": "end"})"});
        f.To(100);
        f.Add(f.Entity(), 1);
        EXPECT_EQ(Ticks(f, 170), c.Expected) << c.Event;
    }
}

TEST(StateDev, ATimerFiresOnceUnlessItIsClosed) {
    GraphFrame f({R"("timer": {"Class": "OnSdOnceTimerEvent", "KeyName": "Timer", "Next": "run"},
        "other": {"Class": "OnSdOnceTimerEvent", "KeyName": "Power", "Next": "wrong"},
        "unknown": {"Class": "OnSdOnceTimerEvent", "KeyName": "Nothing", "Next": "wrong"},
        "run": {"Class": "TestStep", "Text": "run"}, "wrong": {"Class": "TestStep", "Text": "wrong"})"});
    EntityHandle entity = f.Entity();
    f.Add(entity, 1);
    int32_t key = SdGraphConfig::GetVarKey("Timer");
    f.To(200);
    StateDevMainSystem::OpenOnceTimer(f.Frame, entity, key, 10);
    StateDevMainSystem::OpenOnceTimer(f.Frame, entity, key, 20);
    StateDevMainSystem::OpenOnceTimer(f.Frame, entity, -1, 5);
    EXPECT_EQ(Ticks(f, 215), Texts{"210 run"});
    StateDevMainSystem::CloseOnceTimer(f.Frame, entity, key);
    EXPECT_EQ(Ticks(f, 230), Texts{});
}

constexpr const char* Life = R"(
    "added": {"Class": "SdAddStateDevEvent", "Next": "start"}, "start": {"Class": "TestStep", "Text": "start"},
    "removed": {"Class": "SdRemoveStateDevEvent", "Next": "last"},
    "last": {"Class": "SdGetVar", "KeyName": "Power", "Next": "end"},
    "end": {"Class": "TestStep", "Text": "end", "Value": "last.IntValue"},
    "game": {"Class": "SdGameEvent", "KeyName": "hit", "Next": "hear"}, "hear": {"Class": "TestStep", "Text": "hear"}
)";

TEST(StateDev, AnInstanceEndsAfterItsDuration) {
    GraphFrame f({Life});
    EntityHandle entity = f.Entity();
    auto hit = [&] {
        SdGameEvent::ExecuteEvent(f.Frame, entity, "hit", false);
        return f.Seen();
    };
    f.To(100);
    EXPECT_EQ(f.Add(entity, 0), 0);
    EXPECT_EQ(f.Add(entity, 1, 10), 1);
    StateDevSystem::SetTempVar(f.Frame, entity, SdGraphConfig::GetVarKey("Power"), 1, 5, false);
    EXPECT_EQ(f.Seen(), Texts{"start"});
    f.To(110);
    EXPECT_EQ(hit(), Texts{"hear"});
    f.To(111); // the removal event can still read the instance's variables
    EXPECT_EQ(f.Seen(), Texts{"end=5"});
    EXPECT_EQ(hit(), Texts{});

    EXPECT_EQ(f.Add(entity, 1), 2);
    StateDevSystem::RemoveStateDev(f.Frame, entity, 1);
    StateDevSystem::RemoveStateDev(f.Frame, entity, 1);
    EXPECT_EQ(f.Seen(), (Texts{"start", "end=0"}));
    EXPECT_THROW(f.Add(entity, 9), common::KeyNotFoundError);
    EXPECT_EQ(f.Frame.Get<StateDevContainer>(entity).InstId, 2);
}

TEST(StateDev, TheDefaultGraphStartsByItself) {
    GraphFrame f({Life});
    EntityHandle entity = f.Entity();
    f.Frame.Get<StateDevContainer>(entity).DefaultGraphId = 1;
    EXPECT_EQ(Ticks(f, 4), Texts{"2 start"});
}

TEST(StateDev, RemovingAContainerFreesItsData) {
    GraphFrame f({Life, R"("delay": {"Class": "OnSdDelayExecutionEvent", "DelayTime": 50},
        "removed": {"Class": "SdRemoveStateDevEvent", "Next": "again"}, "again": {"Class": "TestStep", "Text": "again"})"});
    f.To(10);
    uint32_t live = f.Frame.Heap().Live();
    EntityHandle entity = f.Entity();
    for (int32_t graph : {1, 2, 1}) f.Add(entity, graph);
    StateDevSystem::SetKeepVar(f.Frame, entity, 1, 1, false);
    StateDevMainSystem::OpenOnceTimer(f.Frame, entity, 1, 100);
    TestStep::Does["again"] = [&](const SdContext& context) { // a removal event that starts a graph again
        StateDevSystem::AddStateDev(context.F, context.Entity, 2, 0);
    };
    f.Seen();
    f.Frame.Destroy(entity);
    EXPECT_EQ(f.Seen(), (Texts{"end=0", "again", "end=0"}));
    EXPECT_EQ(f.Frame.Heap().Live(), live);
}

TEST(StateDev, AnEventReachesRunningInstancesInOrder) {
    const char* graph = R"(
        "first": {"Class": "SdGameEvent", "KeyName": "hit", "Next": "one"},
        "deaf": {"Class": "SdGameEvent", "KeyName": "miss", "Next": "one"},
        "second": {"Class": "SdGameEvent", "KeyName": "hit", "Next": "two"},
        "one": {"Class": "TestStep", "Text": "one"}, "two": {"Class": "TestStep", "Text": "two"})";
    GraphFrame f({graph});
    EntityHandle entity = f.Entity();
    for (int i = 0; i < 3; ++i) f.Add(entity, 1);
    auto hit = [&](bool isForce = false) { SdGameEvent::ExecuteEvent(f.Frame, entity, "hit", isForce); };

    TestStep::Does["one"] = [](const SdContext& context) {
        TestStep::Seen.back() += std::to_string(context.InstId);
        // Ends itself and the next instance: its own nodes still run, those of the other one don't.
        if (context.InstId == 1)
            for (int32_t inst : {1, 2}) StateDevSystem::RemoveStateDevByInstId(context.F, context.Entity, inst);
    };
    hit();
    EXPECT_EQ(f.Seen(), (Texts{"one1", "two", "one3", "two"}));

    // A nested event is completed before the outer one continues, and uses its own copy of the graph.
    TestStep::Does["one"] = nullptr;
    TestStep::Does["one"] = [&, nested = false](const SdContext&) mutable {
        if (!std::exchange(nested, true)) hit();
    };
    hit();
    EXPECT_EQ(f.Seen(), (Texts{"one", "one", "two", "two"}));

    f.Frame.Add<CombatFsm>(entity)->IsDeath = true;
    hit();
    EXPECT_EQ(f.Seen(), Texts{});
    hit(true);
    EXPECT_EQ(f.Seen().size(), 2u);
    f.Frame.Destroy(entity);
    hit(true);
    EXPECT_EQ(f.Seen(), Texts{});
}

// Captures logged errors during its lifetime.
struct Errors : Texts {
    Errors() {
        common::SimLog::Init(nullptr, nullptr, [this](std::string_view line) { emplace_back(line); }, nullptr);
    }
    ~Errors() { common::SimLog::Reset(); }
};

// Two graphs handle the same events. Whether the first one fails or not must not change anything else.
TEST(StateDev, AFailingGraphDoesNotAffectOthers) {
    constexpr const char* events = R"(
        "added": {"Class": "SdAddStateDevEvent", "Next": "step"},
        "removed": {"Class": "SdRemoveStateDevEvent", "Next": "step"},
        "delay": {"Class": "OnSdDelayExecutionEvent", "DelayTime": 3, "IntervalTime": 2, "ExecuteNum": 3, "Next": "step"},
        "loop": {"Class": "SdLoopEvent", "Interval": 4, "Next": "step"},
        "timer": {"Class": "OnSdOnceTimerEvent", "KeyName": "Timer", "Next": "step"},
        "game": {"Class": "SdGameEvent", "KeyName": "hit", "Next": "step"},
        "step": {"Class": "TestStep", "Text": )";
    Errors errors;
    auto play = [&](bool fails) {
        GraphFrame f({std::string(events) + "\"first\"}", std::string(events) + "\"second\"}"});
        if (fails) TestStep::Does["first"] = [](const SdContext&) { throw common::InvalidOperationError("no"); };
        f.To(100);
        const uint32_t live = f.Frame.Heap().Live();
        EntityHandle entity = f.Entity(), other = f.Entity();
        for (EntityHandle each : {entity, other})
            for (int32_t graph : {1, 2}) f.Add(each, graph, 20);
        StateDevMainSystem::OpenOnceTimer(f.Frame, entity, SdGraphConfig::GetVarKey("Timer"), 5);
        Texts seen = Ticks(f, 110);
        SdGameEvent::ExecuteEvent(f.Frame, entity, "hit", false);
        f.Frame.Destroy(entity);
        for (const std::string& text : Ticks(f, 130)) seen.push_back(text); // the others end by themselves
        seen.push_back(std::to_string(f.Frame.Checksum()));
        f.Frame.Destroy(other);
        EXPECT_EQ(f.Frame.Heap().Live(), live);
        return seen;
    };
    Texts sound = play(false);
    EXPECT_GT(sound.size(), 30u);
    EXPECT_TRUE(errors.empty());
    EXPECT_EQ(play(true), sound);
    ASSERT_FALSE(errors.empty());
    EXPECT_TRUE(errors[0].starts_with("SdGraph 1 failed for E.")) << errors[0];
    EXPECT_NE(errors[0].find(R"(at "step" behind "added": no)"), std::string::npos) << errors[0];
}

TEST(StateDev, AStraightChainMayBeLong) {
    std::string nodes = R"("game": {"Class": "SdGameEvent", "KeyName": "hit", "Next": "0"})";
    for (int i = 0; i < 3000; ++i)
        nodes += ", \"" + std::to_string(i) + R"(": {"Class": "TestStep")" +
                 (i < 2999 ? ", \"Next\": \"" + std::to_string(i + 1) + "\"}" : "}");
    GraphFrame f({nodes});
    EntityHandle entity = f.Entity();
    f.Add(entity, 1);
    SdGameEvent::ExecuteEvent(f.Frame, entity, "hit", false);
    EXPECT_EQ(f.Seen().size(), 3000u);
}

// Endless chains are stopped, and other graphs still get the event.
TEST(StateDev, EndlessChainsAreStopped) {
    for (
        const char* endless : {
            R"("count": {"Class": "SdAtomicCount", "KeyName": "Steps", "MaxValue": 0, "MaxAc": "count"})",
            R"("count": {"Class": "SdBranchInt", "Op": "E", "True": "count"})",
            R"("count": {"Class": "SdForeachNum", "Count": 2147483647, "Deal": "step"}, "step": {"Class": "SdGetTick"})",
            R"("count": {"Class": "SdSequence", "Children": ["again", "again", "count"]},
                "again": {"Class": "TestStep", "Text": "again"})",
            R"("count": {"Class": "SdAddGraph", "Id": 1})",
        }) {
        GraphFrame f({R"("game": {"Class": "SdGameEvent", "KeyName": "hit", "Next": "count"}, )" + std::string(endless),
                      R"("game": {"Class": "SdGameEvent", "KeyName": "hit", "Next": "step"},
                         "step": {"Class": "TestStep", "Text": "heard"})"});
        EntityHandle entity = f.Entity();
        f.Add(entity, 1);
        f.Add(entity, 2);
        TestStep::Does["again"] = [&](const SdContext& context) {
            SdGameEvent::ExecuteEvent(context.F, context.Entity, "hit", false);
        };
        Errors errors;
        SdGameEvent::ExecuteEvent(f.Frame, entity, "hit", false);
        EXPECT_EQ(f.Seen().back(), "heard") << endless;
        ASSERT_FALSE(errors.empty()) << endless;
        EXPECT_LE(errors.size(), 200u) << endless;
        EXPECT_EQ(errors[0].substr(0, 10), "SdGraph 1 ");
        EXPECT_LE(f.Frame.Get<StateDevContainer>(entity).InstId, 101);
    }
}

TEST(StateDev, VariablesBelongToAnInstanceOrToTheEntity) {
    GraphFrame f({R"(
        "set": {"Class": "SdGameEvent", "KeyName": "set", "Next": "keep"},
        "keep": {"Class": "SdSetVar", "KeyName": "Power", "IsKeep": true, "Value": -1.5, "Next": "temp"},
        "temp": {"Class": "SdSetVar", "KeyName": "Steps", "IntValue": 3},
        "get": {"Class": "SdGameEvent", "KeyName": "get", "Next": "power"},
        "power": {"Class": "SdGetVar", "KeyName": "Power", "IsKeep": true, "Next": "steps"},
        "steps": {"Class": "SdGetVar", "KeyName": "Steps", "Default": 5, "Next": "a"},
        "a": {"Class": "TestStep", "Text": "power", "Value": "power.IntValue", "Next": "b"},
        "b": {"Class": "TestStep", "Text": "steps", "Value": "steps.IntValue"})"});
    EntityHandle entity = f.Entity();
    int32_t first = f.Add(entity, 1);
    SdGameEvent::ExecuteEvent(f.Frame, entity, "set", false);
    f.Add(entity, 1);
    SdGameEvent::ExecuteEvent(f.Frame, entity, "get", false);
    EXPECT_EQ(f.Seen(), (Texts{"power=-2", "steps=3", "power=-2", "steps=5"}));

    StateDevSystem::RemoveStateDevByInstId(f.Frame, entity, first);
    StateDevSystem::SetKeepVar(f.Frame, entity, SdGraphConfig::GetVarKey("Power"), 2, true);
    SdGameEvent::ExecuteEvent(f.Frame, entity, "get", false);
    EXPECT_EQ(f.Seen(), (Texts{"power=0", "steps=5"})); // 0.5, rounded down
}

TEST(StateDev, VectorsAndCounters) {
    GraphFrame f({R"(
        "go": {"Class": "SdGameEvent", "KeyName": "go", "Next": "place"},
        "place": {"Class": "SdGetVector", "KeyName": "Power", "IsKeep": true, "DefaultV2": [2, 3], "Next": "move"},
        "move": {"Class": "SdSetVector", "KeyName": "Steps", "IsKeep": true, "ValV2": [8, 8], "ValV3": "place.V3",
                 "Next": "count"},
        "count": {"Class": "SdAtomicCount", "KeyName": "Steps", "InputMaxValue": 3, "MaxAc": "full", "Next": "note"},
        "full": {"Class": "TestStep", "Text": "full"},
        "note": {"Class": "TestStep", "Text": "count", "Value": "count.Value"})"});
    EntityHandle entity = f.Entity();
    f.Add(entity, 1);
    for (int i = 0; i < 4; ++i) SdGameEvent::ExecuteEvent(f.Frame, entity, "go", false);
    EXPECT_EQ(f.Seen(), (Texts{"count=1", "count=2", "full", "count=0", "count=1"}));
    EXPECT_EQ(StateDevSystem::GetKeepV3(f.Frame, entity, SdGraphConfig::GetVarKey("Steps")), (FixedVector3{2, 0, 3}));
}

// Predicted ticks that are discarded change neither the frame nor the copies of the graphs.
TEST(StateDev, DiscardedPredictionsChangeNothing) {
    const char* graph = R"(
        "loop": {"Class": "SdLoopEvent", "Next": "early"},
        "early": {"Class": "SdSetVar", "KeyName": "Steps", "IsKeep": true, "IsAdd": true, "IntValue": "count.Value",
                  "Next": "count"},
        "count": {"Class": "SdAtomicCount", "KeyName": "Power", "MaxValue": 7, "Next": "sum"},
        "sum": {"Class": "SdSetVar", "KeyName": "Timer", "IsKeep": true, "IsAdd": true, "IntValue": "count.Value"})";
    auto checksum = [&](int predicted) {
        GraphFrame f({graph});
        EntityHandle entity = f.Entity();
        for (int i = 0; i < 3; ++i) f.Add(entity, 1, 20 * (i + 1));
        sim::Frame preview(f.Context);
        while (f.Frame.Number() < 70) {
            preview.CopyFrom(f.Frame);
            for (int i = 1; i <= predicted; ++i) {
                TickInputs inputs;
                inputs.Tick = f.Frame.Number() + i;
                preview.Simulate(inputs, true);
            }
            f.To(f.Frame.Number() + 1);
        }
        EXPECT_GT(StateDevSystem::GetKeepVar(f.Frame, entity, SdGraphConfig::GetVarKey("Timer")), FixedNum(100));
        return f.Frame.Checksum();
    };
    uint64_t alone = checksum(0);
    EXPECT_EQ(checksum(1), alone);
    EXPECT_EQ(checksum(9), alone);
}

} // namespace
