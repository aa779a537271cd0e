#include "engine/scene/object.h"

#include <gtest/gtest.h>

#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/component_task.h"
#include "engine/scene/maths.h"
#include "engine/scene/routines.h"
#include "engine/scene/scene.h"

namespace engine {
namespace {

struct Counter : Component {
    int count = 0;
    Ref<Object> object;
    std::vector<Ref<Counter>> others;
    std::array<int, 3> fixed{};
    int FixedSteps = 0;
    float FixedDelta = 0;
    void OnFixedStep() override {
        ++FixedSteps;
        FixedDelta = Time::Delta();
    }
    void Add(int more) { count += more; }

    ComponentTask<> CountAfter(common::Task<> wait) {
        co_await wait;
        ++count;
    }
    ComponentTask<int> GiveAfter(common::Task<int> wait) { co_return co_await wait + count; }
};
COMPONENT(Counter, Component, count, object, others, fixed, Add)

struct Objects : testing::Test {
    void TearDown() override {
        Time::SetScale(1);
        Scene::Quit();
    }
};

void ExpectNear(glm::vec3 a, glm::vec3 b) { EXPECT_LT(glm::distance(a, b), 1e-3f) << a.x << " " << a.y << " " << a.z; }

TEST_F(Objects, KeepTheirWorldPlacementUnderAnotherParent) {
    Object& parent = NewObject("parent");
    parent.Position = {10, 0, 5};
    parent.SetAngles({0, 90, 0});
    parent.Scale = glm::vec3(2);
    Object& child = NewObject("child");
    child.Position = {1, 2, 3};
    child.SetAngles({30, 40, 50});
    glm::quat turned = child.Rotation;
    child.SetParent(&parent, Keep::World);
    ExpectNear(child.WorldPosition(), {1, 2, 3});
    ExpectNear(glm::vec3(child.World()[3]), {1, 2, 3});
    EXPECT_GT(std::abs(glm::dot(child.WorldRotation(), turned)), 0.9999f);
    ExpectNear(child.WorldScale(), glm::vec3(1));
    ExpectNear(child.Scale, glm::vec3(0.5f));
    child.SetParent(nullptr);
    ExpectNear(child.Scale, glm::vec3(0.5f));
    ExpectNear(parent.ToLocal(parent.ToWorld({1, 2, 3})), {1, 2, 3});
    ExpectNear(parent.Forward(), {1, 0, 0}); // a quarter turn about y goes from forward to the right
    parent.SetForward({0, 0, -3});
    ExpectNear(parent.Angles(), {0, 180, 0});
    parent.SetForward({0, 0, 0});
    ExpectNear(parent.Angles(), {0, 180, 0});
    parent.SetParent(&parent);
    EXPECT_EQ(parent.Parent(), nullptr);
}

TEST_F(Objects, InterfaceObjectsKeepTheirCanvasPositionUnderAnotherParent) {
    Object &a = NewObject("a"), &b = NewObject("b"), &child = NewObject("child", &a);
    for (Object* each : {&a, &b, &child}) each->Rect = std::make_unique<Rect>();
    a.Rect->Size = b.Rect->Size = {400, 200};
    b.Rect->World = {{100, 50}, {2, 0}, {0, 2}};
    child.Rect->Size = {40, 20};
    child.Rect->Pivot = {0, 1};
    child.Rect->AnchorMin = child.Rect->AnchorMax = {0, 1}; // top left
    child.Rect->World.Center = {60, 30};
    child.SetParent(&b, Keep::World);
    // Its pivot is at (40, 40) on the canvas, b's top left corner at (-300, 250).
    EXPECT_EQ(child.Rect->Position, glm::vec2(170, -105));
}

TEST_F(Objects, AnglesSurviveConversionToQuaternions) {
    for (glm::vec3 angles : {glm::vec3(0, 0, 0), {10, 200, 30}, {350, 0, 270}, {90, 45, 0}, {270, 10, 0}})
        ExpectNear(ToAngles(FromAngles(angles)), angles);
    ExpectNear(LookAlong({0, 1, 0}) * WorldForward, {0, 1, 0});
    EXPECT_EQ(SignedAngle({1, 0}, {0, 2}), 90);
    EXPECT_NEAR(LerpAngle(350, 10, 0.5f), 360, 1e-3f);
}

TEST_F(Objects, ReferencesInCopiesPointToTheCopies) {
    Object& outside = NewObject("outside");
    Object& root = NewObject("root");
    Object& child = NewObject("child", &root);
    Counter& counter = root.Add<Counter>();
    counter.object = &child;
    counter.others = {&child.Add<Counter>(), &outside.Add<Counter>()};
    counter.fixed = {1, 2, 3};
    Object& copy = Instantiate(root);
    Counter& copied = *copy.Get<Counter>();
    EXPECT_EQ(copied.object, copy.Find("child"));
    EXPECT_EQ(copied.others[0], copy.Find("child")->Get<Counter>());
    EXPECT_EQ(copied.others[1], outside.Get<Counter>());
    EXPECT_EQ(copied.fixed[2], 3);
    EXPECT_TRUE(copy.CallMethod("Add", 7));
    EXPECT_EQ(copied.count, 7);
    EXPECT_FALSE(copy.CallMethod("Subtract"));
    EXPECT_TRUE(copy.CallMethod("Owner")) << "a method with a result can be called, too";
}

TEST_F(Objects, AreFoundByNameWhileActive) {
    Object& root = NewObject("UI");
    Object& panel = NewObject("Panel", &NewObject("Top", &root));
    EXPECT_EQ(Scene::Find("Panel"), &panel);
    EXPECT_EQ(Scene::Find("UI/Top/Panel"), &panel);
    EXPECT_EQ(panel.Path(), "UI/Top/Panel");
    panel.Add<Counter>();
    EXPECT_EQ(Scene::Find<Counter>(), panel.Get<Counter>());
    panel.SetActive(false);
    EXPECT_EQ(Scene::Find("Panel"), nullptr);
    EXPECT_EQ(Scene::Find<Counter>(), nullptr);
    EXPECT_EQ(root.GetBelow<Counter>(Which::All), panel.Get<Counter>());
}

TEST_F(Objects, FixedStepsRunAtTheirRate) {
    Counter& counter = NewObject("c").Add<Counter>();
    Time::SetFixedDelta(0.02f);
    Scene::Step(0.001f); // consumes the fixed time left over by earlier tests
    std::pair<float, int> cases[] = {{0.041f, 2}, {0.0001f, 0}, {0.02f, 1}, {10, 16}};
    for (auto [seconds, steps] : cases) {
        int before = counter.FixedSteps;
        Scene::Step(seconds);
        EXPECT_NEAR(counter.FixedSteps - before, steps, 1) << seconds;
    }
    EXPECT_EQ(counter.FixedDelta, 0.02f);
    Time::SetScale(0);
    double now = Time::Now();
    int before = counter.FixedSteps;
    Scene::Step(1);
    EXPECT_EQ(Time::Now(), now);
    EXPECT_EQ(Time::UnscaledDelta(), 1);
    EXPECT_LE(counter.FixedSteps - before, 16);
}

common::Routine Count(int& count) {
    for (;; ++count) co_await common::Frames();
}
TEST_F(Objects, RoutinesStopWhenInactiveAndDelayedCallsWhenDestroyed) {
    Object& root = NewObject("r");
    Counter& counter = root.Add<Counter>();
    int count = 0, calls = 0;
    StartRoutine(counter, Count(count));
    CallLater(counter, 0.25f, [&] { ++calls; });
    Scene::Step(0.1f);
    Scene::Step(0.1f);
    EXPECT_EQ(count, 2);
    root.SetActive(false);
    root.SetActive(true);
    Scene::Step(0.04f);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(calls, 0);
    root.SetActive(false);
    Scene::Step(0.1f);
    EXPECT_EQ(calls, 1);
    CallLater(counter, 0, [&] { ++calls; });
    root.Destroy();
    Scene::Step(0.1f); // calls that are due run before the object is destroyed
    EXPECT_EQ(calls, 2);
    Scene::Step(0.1f);
}

TEST_F(Objects, ComponentTasksEndWithTheirComponent) {
    int64_t errors = common::SimLog::ErrorCount();
    common::MainThread::Pump();
    Object& object = NewObject("o");
    Counter& counter = object.Add<Counter>();
    common::TaskSource<> first, second;
    common::TaskSource<int> third, fourth;
    auto lives = counter.CountAfter(first.GetTask());
    auto gives = counter.GiveAfter(third.GetTask());
    first.SetResult();
    third.SetResult(5);
    EXPECT_EQ(counter.count, 1);
    EXPECT_EQ(gives.Result(), 6);
    auto ends = counter.CountAfter(second.GetTask());
    auto fails = counter.GiveAfter(fourth.GetTask());
    counter.GiveAfter(fourth.GetTask()); // not awaited: its error must not be logged
    object.Destroy();
    Scene::Step(0.01f);
    second.SetResult();
    fourth.SetResult(1);
    EXPECT_NO_THROW(ends.Result());
    EXPECT_THROW(fails.Result(), OwnerGoneError);
    EXPECT_EQ(common::SimLog::ErrorCount(), errors);
}

} // namespace
} // namespace engine
