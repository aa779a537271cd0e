#include "engine/animation/animation.h"

#include <gtest/gtest.h>

#include "engine/animation/gradient.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"

namespace engine {
namespace {

struct Lamp : Component {
    float power = 0;
    Color color;
    int steps = 0;
    void OnEnd(int value) { Told.push_back(value); }
    void Quit() { Owner().Get<Animation>()->RemoveAllClips(); }
    std::vector<int> Told;
};
COMPONENT(Lamp, Component, power, color, steps, OnEnd, Quit)

ClipRef MakeClip(std::vector<AnimationTrack> tracks, WrapMode wrap = WrapMode::Once) {
    auto clip = std::make_shared<AnimationClip>();
    clip->tracks = std::move(tracks);
    clip->wrap = wrap;
    clip->Prepare();
    return clip;
}
AnimationTrack Track(std::string value, std::vector<std::vector<float>> keys, KeyShape shape = KeyShape::Straight) {
    AnimationTrack track;
    track.value = std::move(value);
    track.keys = std::move(keys);
    track.shape = shape;
    return track;
}

struct AnimationTest : testing::Test {
    Object& object = NewObject("Lamp");
    Object& child = NewObject("Shade", &object);
    Lamp& lamp = object.Add<Lamp>();
    Animation& player = object.Add<Animation>();
    ~AnimationTest() override {
        object.Destroy();
        Scene::Step(0);
    }
};

TEST(Curve, InterpolatesKeysAndClampsBeyondThem) {
    Curve ease = Curve::EaseInOut(0, 0, 1, 1);
    struct {
        const char* Name;
        Curve Shape;
        float Time, Value;
    } cases[] = {
        {"before", ease, -1, 0},
        {"middle", ease, 0.5f, 0.5f},
        {"slow start", ease, 0.1f, 0.028f},
        {"after", ease, 7, 1},
        {"line", Curve::Linear(0, 2, 4, 10), 1, 4},
        {"empty", Curve(), 1, 0},
    };
    for (auto& each : cases) EXPECT_NEAR(each.Shape.At(each.Time), each.Value, 1e-4) << each.Name;

    Curve steps{{{0, 1}, {1, 5}, {2, 9}}};
    steps.Steps();
    EXPECT_EQ(steps.At(0.99f), 1);
    EXPECT_EQ(steps.At(1), 5);
    Curve smooth{{{0, 0}, {1, 4}, {2, 4}, {3, 0}}};
    smooth.Smooth();
    for (float time = 0; time < 3; time += 0.05f) EXPECT_LE(smooth.At(time), 4.0001f) << time;
}

TEST(Gradient, InterpolatesColours) {
    Gradient gradient{{{0.2f, {0, 0, 0, 255}}, {0.6f, {200, 100, 0, 55}}}};
    EXPECT_EQ(gradient.At(0), (Color{0, 0, 0, 255}));
    EXPECT_EQ(gradient.At(0.4f), (Color{100, 50, 0, 155}));
    EXPECT_EQ(gradient.At(1), (Color{200, 100, 0, 55}));
    EXPECT_EQ(Gradient().At(0.5f), Color());
}

TEST_F(AnimationTest, AnimatesAnyStoredValue) {
    AnimationTrack shade = Track("Position.y", {{0, 0}, {1, 8}});
    shade.path = "Shade";
    player.AddClip(MakeClip({Track("Scale", {{0, 1}, {1, 3}}), Track("Rotation", {{0, 0}, {1, 90}}),
                             Track("Lamp.power", {{0, 10}, {1, 20}}), Track("Color.r", {{0, 0}, {1, 1}}),
                             Track("Alpha", {{0, 1}, {1, 0}}), Track("Lamp.steps", {{0, 0}, {1, -4}}), shade}),
                   "Glow");
    child.Position = {5, 0, 7};
    player.Play("Glow");
    Scene::Step(0.5f);
    EXPECT_FLOAT_EQ(object.Scale.x, 2);
    EXPECT_FLOAT_EQ(object.Scale.z, 2);
    EXPECT_NEAR((object.Rotation * glm::vec3(1, 0, 0)).y, 0.7071f, 1e-3);
    EXPECT_FLOAT_EQ(lamp.power, 15);
    EXPECT_EQ(lamp.color, (Color{128, 255, 255, 128}));
    EXPECT_EQ(lamp.steps, -2);
    EXPECT_EQ(child.Position, glm::vec3(5, 4, 7)); // axes without a track stay unchanged
}

TEST_F(AnimationTest, ActivatesAndDeactivatesObjects) {
    AnimationTrack shade = Track("Active", {{0, 1}, {0.5f, 0}, {1, 1}}, KeyShape::Steps);
    shade.path = "Shade";
    player.AddClip(MakeClip({shade}), "Blink");
    player.Play("Blink");
    Scene::Step(0.6f);
    EXPECT_FALSE(child.IsActive());
    Scene::Step(0.6f);
    EXPECT_TRUE(child.IsActive());
}

TEST_F(AnimationTest, CallsAnEventAtTheEndOnce) {
    ClipRef clip = MakeClip({Track("Lamp.power", {{0, 0}, {1, 1}})});
    clip->events.push_back({clip->length, "OnEnd", 7});
    player.AddClip(clip, "Disable");
    player.Play("Disable");
    for (int i = 0; i < 30; ++i) Scene::Step(0.1f);
    EXPECT_EQ(lamp.Told, std::vector{7});
    EXPECT_FALSE(player.IsPlaying());
    EXPECT_FLOAT_EQ(lamp.power, 1); // the last pose is kept
    player.Play("Disable");
    EXPECT_TRUE(player.IsPlaying("Disable"));
    for (int i = 0; i < 30; ++i) Scene::Step(0.1f);
    EXPECT_EQ(lamp.Told.size(), 2u);
}

TEST_F(AnimationTest, HoldsAPoseAndResumesFromAnyTime) {
    player.AddClip(MakeClip({Track("Lamp.power", {{0, 0}, {2, 20}})}), "Fill");
    ClipState* state = player.State("Fill");
    state->Time = 0.5f;
    state->Speed = 0;
    player.Play("Fill");
    Scene::Step(1);
    EXPECT_FLOAT_EQ(lamp.power, 5);
    EXPECT_TRUE(player.IsPlaying());
    state->Speed = 2;
    Scene::Step(0.25f);
    EXPECT_FLOAT_EQ(lamp.power, 10);
}

TEST_F(AnimationTest, PlaysQueuedClipsInOrder) {
    player.AddClip(MakeClip({Track("Lamp.power", {{0, 1}, {1, 1}})}), "A");
    player.AddClip(MakeClip({Track("Lamp.power", {{0, 2}, {1, 2}})}, WrapMode::Loop), "B");
    player.Play("A");
    player.PlayQueued("B");
    Scene::Step(0.5f);
    EXPECT_FLOAT_EQ(lamp.power, 1);
    Scene::Step(0.6f);
    Scene::Step(3);
    EXPECT_FLOAT_EQ(lamp.power, 2);
    EXPECT_TRUE(player.IsPlaying("B")); // loops, so it is still playing
    player.Play("A");
    EXPECT_FALSE(player.IsPlaying("B"));
    EXPECT_FALSE(player.Play("Nothing"));
    EXPECT_TRUE(player.IsPlaying("A"));
}

TEST_F(AnimationTest, AnEventMayRemoveAllClips) {
    ClipRef clip = MakeClip({Track("Lamp.power", {{0, 0}, {1, 1}})}, WrapMode::Loop);
    clip->events = {{0, "Quit", 0}, {0.5f, "OnEnd", 1}};
    player.AddClip(clip, "Last");
    player.Play("Last");
    Scene::Step(0.1f);
    Scene::Step(1);
    EXPECT_EQ(player.GetClip("Last"), nullptr);
    EXPECT_TRUE(lamp.Told.empty());
}

TEST_F(AnimationTest, RefusesInvalidTracksAndValues) {
    struct {
        const char* Name;
        AnimationTrack Track;
    } cases[] = {
        {"no keys", Track("Alpha", {})},
        {"keys differ", Track("Scale", {{0, 1, 1}, {1, 1}})},
        {"out of order", Track("Alpha", {{1, 1}, {0, 1}})},
        {"time only", Track("Alpha", {{1}})},
    };
    for (auto& each : cases) EXPECT_THROW(MakeClip({each.Track}), common::DataError) << each.Name;
    for (const char* value : {"Nothing", "Lamp.nothing", "Position.w", "Lamp", "Color.q"})
        EXPECT_THROW(AnimatedValue(object, value), common::DataError) << value;
}

} // namespace
} // namespace engine
