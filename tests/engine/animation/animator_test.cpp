#include "engine/animation/animator.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "common/content.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/scene/object.h"
#include "engine/scene/scene.h"

namespace engine {
namespace {

struct Figure : Component {
    float height = 100, lean = 0;
    void Hit(int strength) { Hits += strength; }
    int Hits = 0;
};
COMPONENT(Figure, Component, height, lean, Hit)

const ParameterId Speed = IdOfParameter("Speed"), Attack = IdOfParameter("Attack"), Dead = IdOfParameter("Dead");

// Each clip sets a constant height, which reveals the clips being played.
constexpr const char* Text = R"({
    "Idle": {"length": 1, "wrap": "Loop", "tracks": [{"value": "Figure.height", "keys": [[0, 10]]}]},
    "Run": {"length": 0.5, "wrap": "Loop", "tracks": [{"value": "Figure.height", "keys": [[0, 20]]}]},
    "Attack": {"length": 1, "tracks": [{"value": "Figure.height", "keys": [[0, 30]]}],
               "events": [{"time": 0.5, "method": "Hit", "value": 3}]},
    "Nod": {"length": 1, "wrap": "Loop", "tracks": [{"value": "Figure.lean", "keys": [[0, 1], [1, 5]], "shape": "Straight"}]},
    "Hero": {
        "parameters": [{"name": "Speed"}, {"name": "Attack", "type": "Trigger"}, {"name": "Dead", "type": "Bool"},
                       {"name": "Pace", "value": 2}],
        "layers": [
            {"states": [{"name": "Idle", "clip": "Test/Hero|Idle"}, {"name": "Run", "clip": "Test/Hero|Run", "speedParameter": "Pace"},
                        {"name": "Attack", "clip": "Test/Hero|Attack"}, {"name": "Death"}],
             "transitions": [
                {"to": "Death", "time": 0, "conditions": [{"parameter": "Dead"}]},
                {"to": "Attack", "time": 0, "conditions": [{"parameter": "Attack"}]},
                {"from": "Attack", "to": "Idle", "exitTime": 1, "time": 0},
                {"from": "Idle", "to": "Run", "time": 0.2, "conditions": [{"parameter": "Speed", "is": "Greater", "value": 0.1}]},
                {"from": "Run", "to": "Idle", "time": 0.2, "conditions": [{"parameter": "Speed", "is": "Less", "value": 0.1}]}]},
            {"name": "Top", "isAdded": true, "weight": 0.5, "states": [{"name": "Nod", "clip": "Test/Hero|Nod"}]}]},
    "Broken": {"layers": [{"states": [{"name": "A"}], "transitions": [{"from": "A", "to": "B"}]}]}
})";

struct AnimatorTest : testing::Test {
    static void SetUpTestSuite() {
        s_before = common::ContentFolder();
        std::filesystem::path folder =
            std::filesystem::path(testing::TempDir()) / ("animator_content" + std::to_string(getpid()));
        std::filesystem::create_directories(folder / "Test");
        std::ofstream(folder / "Test/Hero.json") << Text;
        common::SetContentFolder(folder);
    }
    static void TearDownTestSuite() { common::SetContentFolder(s_before); }
    static inline std::string s_before;

    Object& object = NewObject("Hero");
    Figure& figure = object.Add<Figure>();
    Animator& animator = object.Add<Animator>();
    AnimatorTest() { animator.SetController("Test/Hero|Hero"); }
    ~AnimatorTest() override {
        object.Destroy();
        Scene::Step(0);
    }
};

TEST_F(AnimatorTest, ParametersTriggerTransitions) {
    Scene::Step(0.1f);
    EXPECT_TRUE(animator.State().IsName("Idle"));
    EXPECT_FLOAT_EQ(figure.height, 10);
    animator.Set(Speed, 3);
    Scene::Step(0.1f); // half of the cross-fade
    EXPECT_TRUE(animator.IsInTransition());
    EXPECT_TRUE(animator.State().IsName("Idle"));
    EXPECT_TRUE(animator.NextState().IsName("Run"));
    EXPECT_NEAR(figure.height, 15, 1e-3);
    Scene::Step(0.1f);
    EXPECT_FALSE(animator.IsInTransition());
    EXPECT_NEAR(figure.height, 20, 1e-3);
    EXPECT_NEAR(animator.State().NormalizedTime, 0.8f, 1e-3); // at the speed set by the parameter
}

TEST_F(AnimatorTest, ATriggerFiresOnceAndExitTimeEndsAState) {
    std::string told;
    animator.StateLeft.Add([&](std::string_view state) { told += std::string(state) + ">"; });
    animator.StateEntered.Add([&](std::string_view state) { told += std::string(state) + " "; });
    animator.Trigger(Attack);
    Scene::Step(0.4f);
    EXPECT_FLOAT_EQ(figure.height, 30);
    EXPECT_EQ(figure.Hits, 0);
    Scene::Step(0.4f);
    EXPECT_EQ(figure.Hits, 3);
    Scene::Step(0.4f);
    Scene::Step(0.4f);
    EXPECT_TRUE(animator.State().IsName("Idle"));
    EXPECT_EQ(told, "Idle>Attack Attack>Idle ");
    animator.Trigger(Attack);
    animator.ResetTrigger(Attack);
    Scene::Step(0.1f);
    EXPECT_TRUE(animator.State().IsName("Idle"));
}

TEST_F(AnimatorTest, InterruptedFadesCauseNoJumps) {
    Scene::Step(0.1f);
    animator.Set(Speed, 3);
    Scene::Step(0.1f);
    animator.Set(Speed, 0);
    float last = figure.height;
    for (int i = 0; i < 30; ++i) {
        Scene::Step(0.01f);
        EXPECT_LT(std::abs(figure.height - last), 1) << i;
        last = figure.height;
    }
    EXPECT_NEAR(last, 10, 1e-3);
}

TEST_F(AnimatorTest, ValuesAreResetWhenNoStateAnimatesThem) {
    Scene::Step(0.1f);
    animator.Set(Dead, true);
    Scene::Step(0.1f);
    EXPECT_TRUE(animator.State().IsName("Death"));
    EXPECT_FLOAT_EQ(figure.height, 100);
    figure.height = 50; // other code may change it now
    Scene::Step(0.1f);
    EXPECT_FLOAT_EQ(figure.height, 50);
}

TEST_F(AnimatorTest, AnAdditiveLayerAddsItsChange) {
    Scene::Step(0.5f);
    EXPECT_NEAR(figure.lean, 1, 1e-3); // half of (3 - 1)
    animator.SetLayerWeight(1, 0);
    Scene::Step(0.1f);
    EXPECT_FLOAT_EQ(figure.lean, 0);
}

TEST_F(AnimatorTest, PlaysStatesDirectlyAndRebinds) {
    animator.Play("Run", 0, 0.5f);
    Scene::Step(0);
    EXPECT_FLOAT_EQ(figure.height, 20);
    EXPECT_NEAR(animator.State().NormalizedTime, 0.5f, 1e-3);
    animator.Set(Speed, 5);
    animator.Rebind();
    EXPECT_FLOAT_EQ(figure.height, 100);
    EXPECT_EQ(animator.Get(Speed), 0);
    EXPECT_TRUE(animator.State().IsName("Idle"));
    EXPECT_EQ(animator.ParameterCount(), 4);
    EXPECT_EQ(animator.Parameter(1).type, ParameterType::Trigger);
    EXPECT_THROW(animator.Parameter(4), common::ArgumentOutOfRangeError);
    EXPECT_EQ(animator.Clips().size(), 4u);
}

TEST_F(AnimatorTest, AnInvalidControllerIsLoggedOnceAndPlaysNothing) {
    std::string told;
    common::SimLog::Init({}, {}, [&](std::string_view line) { told += line; }, {});
    for (int i = 0; i < 3; ++i) {
        animator.SetController("Test/Hero|Broken");
        animator.Set(Speed, 1);
        animator.Play("A");
        Scene::Step(0.1f);
        animator.SetController("");
    }
    common::SimLog::Reset();
    EXPECT_EQ(told, "Animator controller Test/Hero|Broken is left out: no state B in layer ");
    EXPECT_FLOAT_EQ(figure.height, 100);
}

} // namespace
} // namespace engine
