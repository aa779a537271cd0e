#include <gtest/gtest.h>

#include "engine/reflect/register.h"
#include "engine/scene/object.h"
#include "engine/scene/scene.h"

// The order of lifecycle callbacks, even when callbacks change the scene.
namespace engine {
namespace {

std::string Calls;
std::string TakeCalls() { return std::exchange(Calls, ""); }

// Records its callbacks; the one named by `when` also calls `act`.
struct Recorder : Component {
    std::string name;
    std::string when;
    std::function<void(Recorder&)> act;
    void Record(const char* what) {
        Calls += name + what + " ";
        if (when == what && act) std::exchange(act, nullptr)(*this);
    }
    void OnAwake() override { Record("+"); }
    void OnEnable() override { Record("on"); }
    void OnStart() override { Record("start"); }
    void OnFrame() override { Record("frame"); }
    void OnLateFrame() override { Record("late"); }
    void OnPause(bool isPaused) override { Record(isPaused ? "pause" : "resume"); }
    void OnQuit() override { Record("quit"); }
    void OnChildrenChanged() override { Record("children"); }
    void OnDisable() override { Record("off"); }
    void OnDestroy() override { Record("-"); }
};
COMPONENT(Recorder, Component, name, when)

struct EarlyRecorder : Recorder {
    static constexpr int LateOrder = -1;
};
COMPONENT(EarlyRecorder, Recorder)

template <class T = Recorder>
T& AddRecorder(Object& to, std::string name, std::string when = "", std::function<void(Recorder&)> act = {}) {
    bool active = to.IsActive();
    to.SetActive(false); // so that its fields are set before OnAwake
    T& recorder = to.Add<T>();
    recorder.name = name;
    recorder.when = when;
    recorder.act = act;
    to.SetActive(active);
    return recorder;
}

struct Lifecycle : testing::Test {
    void SetUp() override { Finish(); }
    void TearDown() override { Finish(); }
    static void Finish() {
        Scene::Quit();
        TakeCalls();
    }
};

TEST_F(Lifecycle, CallsBackInOrder) {
    Object& root = NewObject("root");
    Object& child = NewObject("child", &root);
    root.SetActive(false);
    AddRecorder(root, "a");
    AddRecorder(child, "b");
    EXPECT_EQ(TakeCalls(), "");
    root.SetActive(true);
    EXPECT_EQ(TakeCalls(), "a+ b+ aon bon ");
    Scene::Step(0.01f);
    EXPECT_EQ(TakeCalls(), "astart bstart aframe bframe alate blate ");
    child.SetActive(false);
    Scene::Step(0.01f);
    EXPECT_EQ(TakeCalls(), "boff aframe alate ");
    child.SetActive(true);
    Ref<Object> ref = &root;
    root.Destroy();
    EXPECT_TRUE(ref);
    EXPECT_EQ(TakeCalls(), "bon ");
    Scene::Step(0.01f);
    EXPECT_EQ(TakeCalls(), "aframe bframe alate blate aoff boff a- b- ");
    EXPECT_FALSE(ref);
    EXPECT_THROW(ref->Name.clear(), NullReferenceError);
}

// Whatever one callback does, no other callback is skipped or called twice.
TEST_F(Lifecycle, CallbacksMayDoAnything) {
    struct Case {
        const char* When;
        std::function<void(Recorder&)> Act;
        const char* Calls;
    } cases[] = {
        {"+", [](Recorder& t) { t.Owner().SetActive(false); }, "a+ "},
        {"on", [](Recorder& t) { t.Owner().SetActive(false); }, "a+ b+ c+ aon aoff "},
        {"on", [](Recorder& t) { t.SetEnabled(false); },
         "a+ b+ c+ aon aoff bon con bstart cstart bframe cframe blate clate "},
        {"on", [](Recorder& t) { t.Owner().Find("b")->SetParent(nullptr); },
         "a+ b+ c+ aon achildren bon con astart bstart cstart aframe bframe cframe alate blate clate "},
        {"+", [](Recorder& t) { t.Owner().Find("b")->SetParent(t.Owner().Find("c")); },
         "a+ b+ c+ aon bon con astart bstart cstart aframe bframe cframe alate blate clate "},
        {"on", [](Recorder& t) { t.Owner().Find("b")->SetActive(false); },
         "a+ b+ c+ aon con astart cstart aframe cframe alate clate "},
        {"frame", [](Recorder& t) { t.Owner().Find("b")->SetActive(false); },
         "a+ b+ c+ aon bon con astart bstart cstart aframe boff cframe alate clate "},
        {"frame", [](Recorder& t) { t.Owner().Find("b")->Destroy(); },
         "a+ b+ c+ aon bon con astart bstart cstart aframe bframe cframe alate blate clate boff b- "},
        {"frame", [](Recorder& t) { AddRecorder(NewObject("d", &t.Owner()), "d"); },
         "a+ b+ c+ aon bon con astart bstart cstart aframe achildren d+ don bframe cframe dstart alate blate clate "
         "dlate "},
        {"start", [](Recorder& t) { AddRecorder(NewObject("d", &t.Owner()), "d"); },
         "a+ b+ c+ aon bon con astart achildren d+ don bstart cstart dstart aframe bframe cframe dframe alate blate "
         "clate dlate "},
        {"frame", [](Recorder&) { throw common::Error("expected by the test"); },
         "a+ b+ c+ aon bon con astart bstart cstart aframe bframe cframe alate blate clate "},
        {"on", [](Recorder&) { throw 1; },
         "a+ b+ c+ aon bon con astart bstart cstart aframe bframe cframe alate blate clate "},
    };
    for (const Case& c : cases) {
        Object& root = NewObject("a");
        root.SetActive(false);
        AddRecorder(root, "a", c.When, c.Act);
        AddRecorder(NewObject("b", &root), "b");
        AddRecorder(NewObject("c", &root), "c");
        root.SetActive(true);
        Scene::Step(0.01f);
        EXPECT_EQ(TakeCalls(), c.Calls) << c.When;
        Finish();
    }
}

TEST_F(Lifecycle, AComponentWhoseOnAwakeThrowsIsOnlyDestroyed) {
    Object& root = NewObject("a");
    Recorder& failed = AddRecorder(root, "a", "+", [](Recorder&) { throw common::Error("expected by the test"); });
    AddRecorder(root, "b");
    Scene::Step(0.01f);
    EXPECT_EQ(TakeCalls(), "a+ b+ bon bstart bframe blate ");
    failed.SetEnabled(false);
    failed.SetEnabled(true);
    root.SetActive(false);
    root.SetActive(true);
    root.Destroy();
    Scene::Step(0.01f);
    EXPECT_EQ(TakeCalls(), "boff bon bframe blate boff a- b- ");
}

TEST_F(Lifecycle, LateStepsAreOrderedByClass) {
    AddRecorder(NewObject("a"), "a");
    AddRecorder<EarlyRecorder>(NewObject("b"), "b");
    AddRecorder(NewObject("c"), "c");
    Scene::Step(0.01f);
    EXPECT_EQ(TakeCalls(), "a+ aon b+ bon c+ con astart bstart cstart aframe bframe cframe blate alate clate ");
}

TEST_F(Lifecycle, PauseAndQuitReachEnabledComponents) {
    AddRecorder(NewObject("a"), "a");
    AddRecorder(NewObject("b"), "b").SetEnabled(false);
    TakeCalls();
    Scene::Pause(true);
    Scene::Pause(false);
    Scene::Quit();
    EXPECT_EQ(TakeCalls(), "apause aresume aquit aoff a- b- ");
}

TEST_F(Lifecycle, ADestroyedComponentCanBeReplacedAtOnce) {
    Object& root = NewObject("root");
    root.Add<Recorder>().Destroy();
    EXPECT_EQ(root.Get<Recorder>(), nullptr);
    Recorder& next = root.Add<Recorder>();
    EXPECT_EQ(root.Get<Recorder>(), &next);
    Scene::Step(0.01f);
    EXPECT_EQ(root.Components().size(), 1u);
}

TEST_F(Lifecycle, ACallbackCanMoveAChildOutOfADestroyedParent) {
    Object& root = NewObject("root");
    AddRecorder(root, "a", "-", [](Recorder& t) { t.Owner().Find("b")->SetParent(nullptr); });
    Object& child = NewObject("b", &root);
    AddRecorder(child, "b");
    Ref<Object> saved = &child;
    root.Destroy();
    Scene::Step(0.01f);
    EXPECT_TRUE(saved);
    TakeCalls();
    saved->Destroy();
    Scene::Step(0.01f);
    EXPECT_EQ(TakeCalls(), "bframe blate boff b- ");
}

using LifecycleDeathTest = Lifecycle;
TEST_F(LifecycleDeathTest, MisuseFailsAnAssertion) {
#ifndef ASSERTIONS
    GTEST_SKIP() << "assertions are off in this build";
#endif
    Object& object = NewObject("n");
    EXPECT_DEATH(delete &object, "object.cpp:[0-9]+: an object of the scene is deleted");
    AddRecorder(object, "a", "frame", [](Recorder&) { Scene::Step(0.01f); });
    EXPECT_DEATH(Scene::Step(0.01f), "objects are freed in the middle");
}

// Stress test: components that make random changes to any object from any callback. Each checks the order of its own
// callbacks.
struct Monkey : Component {
    static inline uint32_t Seed = 1;
    static inline int Alive = 0, Wrong = 0, Depth = 0;
    static inline std::vector<Ref<Object>> Objects;
    enum { New, Awake, On, Off, Gone } State = New;
    bool Started = false, Live = false;

    static uint32_t Random(uint32_t below) { return (Seed = Seed * 1664525 + 1013904223) / 256 % below; }
    static Object* Any() { return Objects.empty() ? nullptr : Objects[Random(uint32_t(Objects.size()))].Get(); }
    void Expect(bool right, int line = __builtin_LINE()) {
        if (!right) std::printf("line %d, state %d\n", line, State);
        Wrong += !right;
    }
    static void Act() {
        Object* a = Any();
        Object* b = Any();
        if (Depth > 6 || !a || Random(3)) return;
        ++Depth;
        Do(Random(11), *a, b);
        --Depth;
    }
    static void Do(uint32_t deed, Object& a, Object* b) {
        Monkey* other = a.Get<Monkey>();
        if (deed == 0) a.SetActive(!a.IsActive());
        if (deed == 1) a.SetParent(b);
        if (deed == 2) a.SetParent(nullptr);
        if (deed == 3 && Objects.size() > 20) a.Destroy();
        if (deed == 4 && other) other->SetEnabled(!other->IsEnabled());
        if (deed == 5 && other) other->Destroy();
        if (deed == 6 && a.Components().size() < 4) a.Add<Monkey>();
        if (deed == 7 && Objects.size() < 60) Objects.push_back(&NewObject("n", b));
        if (deed == 8 && Objects.size() < 60 && a.Children().size() < 4) Objects.push_back(&Instantiate(a, b));
        if (deed == 9) a.SetSiblingIndex(int(Random(3)));
        if (deed == 10) a.SetParent(b, Keep::World);
    }
    Monkey() { ++Alive; }
    ~Monkey() override {
        --Alive;
        Expect(State == New || State == Gone);
    }
    void OnAwake() override {
        Expect(State == New);
        State = Awake;
        Act();
    }
    void OnEnable() override {
        Expect(State == Awake || State == Off);
        State = On;
        Act();
    }
    void OnLive(bool live) override {
        Expect(live != Live && State != On);
        Live = live;
        Act();
    }
    void OnStart() override {
        Expect(State == On && !Started);
        Started = true;
        Act();
    }
    void OnFrame() override {
        Expect(State == On && Started);
        Act();
    }
    void OnLateFrame() override {
        Expect(State == On && Started);
        Act();
    }
    void OnChildrenChanged() override {
        Expect(State == On);
        Act();
    }
    void OnDisable() override {
        Expect(State == On);
        State = Off;
        Act();
    }
    void OnDestroy() override {
        Expect(State == Off || State == Awake);
        State = Gone;
        Act();
    }
};
COMPONENT(Monkey, Component)

TEST_F(Lifecycle, KeepsOrderWhateverCallbacksDo) {
    for (int round = 0; round < 200; ++round) {
        for (int i = 0; i < 20; ++i) {
            Monkey::Objects.push_back(&NewObject("n", Monkey::Any()));
            Monkey::Objects.back()->Add<Monkey>();
        }
        for (int frame = 0; frame < 30; ++frame) {
            Scene::Step(0.01f);
            std::erase_if(Monkey::Objects, [](Ref<Object> each) { return !each; });
        }
        Monkey::Depth = 100; // makes no further changes
        for (Ref<Object> each : Monkey::Objects)
            if (each) each->Destroy();
        Scene::Step(0.01f);
        Monkey::Objects.clear();
        Monkey::Depth = 0;
        ASSERT_EQ(Monkey::Wrong, 0) << round;
    }
    Monkey::Depth = 100;
    Scene::Quit();
    Monkey::Depth = 0;
    EXPECT_EQ(Monkey::Alive, 0);
}

} // namespace
} // namespace engine
