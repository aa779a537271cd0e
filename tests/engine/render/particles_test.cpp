#include "engine/render/particles.h"

#include "engine/reflect/register.h"
#include "engine/render/line.h"
#include "engine/scene/template.h"
#include "tests/engine/render/scene_fixture.h"

namespace engine {
using glm::vec3;

struct EndCounter : Component, ParticleListener {
    void OnParticlesStopped() override { ++Ends; }
    int Ends = 0;
};
COMPONENT(EndCounter, Component)

struct ParticlesTest : DrawnScene {
    ParticleSystem& Burst(int count, float life) {
        Object& object = Make("Sparks");
        object.SetActive(false);
        ParticleSystem& sparks = object.Add<ParticleSystem>();
        sparks.model = "Ball";
        sparks.bursts = {{0, count}};
        sparks.duration = .1f;
        sparks.lifetime = {life, life};
        sparks.stopAction = StopAction::Callback;
        object.Add<EndCounter>();
        object.SetActive(true);
        return sparks;
    }
    static int Ends(const ParticleSystem& of) { return of.Owner().Get<EndCounter>()->Ends; }
};

TEST_F(ParticlesTest, ReportTheirEndOnceAndCanBeReplayed) {
    ParticleSystem& sparks = Burst(5, .5f);
    for (int use = 1; use <= 3; ++use) {
        EXPECT_TRUE(sparks.IsPlaying());
        sparks.Step(.05f);
        EXPECT_EQ(sparks.Particles.size(), 5u);
        EXPECT_NE(Pass("moving").find("x 5"), std::string::npos) << "a single draw call";
        sparks.Step(.2f);
        EXPECT_TRUE(sparks.IsPlaying() && !sparks.IsEmitting());
        EXPECT_EQ(Ends(sparks), use - 1);
        sparks.Step(.4f);
        EXPECT_FALSE(sparks.IsPlaying());
        sparks.Step(1);
        EXPECT_EQ(Ends(sparks), use);
        sparks.Play();
    }
}

TEST_F(ParticlesTest, StopKeepsLivingParticlesAndClearRemovesThem) {
    ParticleSystem& stream = Burst(0, 1);
    stream.rate = 20;
    stream.loop = true;
    for (int i = 0; i < 40; ++i) stream.Step(.1f);
    EXPECT_NEAR(double(stream.Particles.size()), 20, 3) << "rate times lifetime";
    stream.Stop();
    stream.Step(.5f);
    EXPECT_TRUE(stream.IsPlaying());
    EXPECT_GT(stream.Particles.size(), 0u);
    stream.Clear();
    EXPECT_EQ(Ends(stream), 0);
    stream.Step(.01f);
    EXPECT_EQ(Ends(stream), 1);
}

TEST_F(ParticlesTest, AnInactiveObjectReportsNoEnd) {
    ParticleSystem& sparks = Burst(5, .5f);
    sparks.Step(.05f);
    sparks.Owner().SetActive(false);
    sparks.Step(5);
    EXPECT_EQ(Ends(sparks), 0);
    EXPECT_FALSE(sparks.IsPlaying());
}

TEST_F(ParticlesTest, BurstsWaitOnlyForAPositiveStartDelay) {
    ParticleSystem& sparks = Burst(5, .5f);
    sparks.Step(5);
    sparks.startDelay = -.05f;
    sparks.Play();
    sparks.Step(.05f);
    EXPECT_EQ(sparks.Particles.size(), 5u);

    sparks.Step(5);
    sparks.startDelay = 1;
    sparks.Play();
    sparks.Step(.9f);
    EXPECT_TRUE(sparks.Particles.empty());
    sparks.Step(.2f);
    EXPECT_EQ(sparks.Particles.size(), 5u);
}

// Without a limit, each of these would take minutes or gigabytes.
TEST_F(ParticlesTest, ExtremeNumbersAreLimited) {
    const std::pair<const char*, size_t> cases[] = {
        {R"("rate": 1e12)", 200},
        {R"("duration": 0.001, "bursts": [{"count": 2000000000}])", 200},
        {R"("simulationSpeed": 1e30)", 0},
        {R"("rate": 9e6, "lifetime": [1e9, 1e9], "maxCount": 2000000000)", 100'000}};
    for (const auto& [numbers, count] : cases) {
        Object& object = ReadTemplate(R"({"ParticleSystem": {"loop": true, )" + std::string(numbers) + "}}", "test");
        object.SetParent(nullptr);
        Made.push_back(&object);
        for (int i = 0; i < 5; ++i) Scene::Step(.1f);
        EXPECT_EQ(object.Get<ParticleSystem>()->Particles.size(), count) << numbers;
    }
}

TEST_F(ParticlesTest, TheNumberOfDashesIsLimited) { // else the frame would never end
    LineRenderer& line = Make("Line").Add<LineRenderer>();
    line.points = {{-5, 0, 0}, {5, 0, 0}};
    line.dash = 1e-30f;
    DrawList list;
    line.Collect(list);
    EXPECT_EQ(list.Items.size(), 1u);
}

TEST_F(ParticlesTest, StayInWorldSpaceOrFollowTheObject) {
    for (bool stays : {true, false}) {
        ParticleSystem& sparks = Burst(1, 9);
        sparks.speed = {0, 0};
        sparks.worldSpace = stays;
        sparks.Step(.05f);
        sparks.Owner().Position = {3, 0, 0};
        EXPECT_NEAR(sparks.WorldBounds().Center.x, stays ? 0 : 3, .01f);
    }
}

TEST_F(ParticlesTest, ATrailFollowsAndFades) {
    TrailRenderer& trail = Make("Bullet").Add<TrailRenderer>();
    trail.time = .25f;
    for (int i = 0; i < 10; ++i) {
        trail.Owner().Position.x = float(i);
        Scene::Step(.1f);
    }
    ASSERT_EQ(trail.points.size(), 3u);
    EXPECT_EQ(trail.points.back().x, 9);
    trail.emitting = false;
    Scene::Step(.3f);
    EXPECT_TRUE(trail.points.empty());
}

} // namespace engine
