#include "engine/animation/tween.h"

#include <gtest/gtest.h>

#include "engine/scene/object.h"
#include "engine/scene/scene.h"

namespace engine {
namespace {

struct TweenTest : testing::Test {
    Ref<Object> object = &NewObject("Moved");
    std::string told;
    auto Tell(char letter) {
        return [this, letter] { told += letter; };
    }
    ~TweenTest() override {
        if (object) object->Destroy();
        Scene::Step(0);
    }
    static void Steps(float seconds, float each = 0.05f) {
        for (float left = seconds; left > 1e-4f; left -= each) Scene::Step(std::min(left, each));
    }
};

TEST_F(TweenTest, RunsFromTheCurrentValueToTheTarget) {
    object->Position = {1, 0, 0};
    std::vector<float> elapsed;
    Tween tween = TweenPosition(*object, {3, 4, 0}, 1).Ease(Ease::Linear).OnStart(Tell('s')).OnComplete(Tell('c'));
    tween.OnKill(Tell('k')).OnUpdate([&](float part) { elapsed.push_back(part); });
    Scene::Step(0.5f);
    EXPECT_EQ(object->Position, glm::vec3(2, 2, 0));
    EXPECT_EQ(told, "s");
    Scene::Step(0.6f);
    EXPECT_EQ(object->Position, glm::vec3(3, 4, 0));
    EXPECT_EQ(told, "sck");
    EXPECT_FALSE(tween.IsAlive());
    EXPECT_EQ(elapsed, (std::vector{0.5f, 1.f}));
    object->Position = {9, 9, 9};
    Scene::Step(1);
    EXPECT_EQ(object->Position, glm::vec3(9, 9, 9));
}

TEST_F(TweenTest, EndsWithoutCallbacksWhenItsTargetIsDestroyed) {
    TweenScale(*object, glm::vec3(2), 1).OnComplete(Tell('x')).OnKill(Tell('x'));
    TweenValue(0, 1, 1, [this](float) { told += 'v'; }).EndWith(*object).OnComplete(Tell('x'));
    Scene::Step(0.1f);
    EXPECT_EQ(told, "v");
    object->Destroy();
    Scene::Step(0.1f); // the object is destroyed at the end of the frame
    told.clear();
    Steps(2);
    EXPECT_EQ(told, "");
}

TEST_F(TweenTest, ADurationOfZeroCompletesAtOnce) {
    for (float seconds : {0.f, -1.f}) {
        told.clear();
        object->Position = {0, 0, 0};
        TweenPosition(*object, {1, 0, 0}, seconds).OnComplete(Tell('c'));
        Scene::Step(0.01f);
        EXPECT_EQ(object->Position.x, 1);
        EXPECT_EQ(told, "c");
    }
    Tween endless = TweenScale(*object, glm::vec3(2), 0).Loops(-1);
    Steps(1);
    EXPECT_TRUE(endless.IsAlive());
    endless.Kill();
}

TEST_F(TweenTest, LoopsBackAndForth) {
    TweenPosition(*object, {1, 0, 0}, 1).Ease(Ease::Linear).Loops(3, true).OnComplete(Tell('c'));
    struct {
        float Seconds, X;
    } cases[] = {{0.75f, 0.75f}, {0.5f, 0.75f}, {1, 0.25f}, {0.5f, 0.75f}, {1, 1}};
    for (auto& each : cases) {
        Scene::Step(each.Seconds);
        EXPECT_NEAR(object->Position.x, each.X, 1e-5);
    }
    EXPECT_EQ(told, "c");
}

TEST_F(TweenTest, FromRunsToTheCurrentValue) {
    object->Scale = glm::vec3(1);
    TweenScale(*object, glm::vec3(3), 1).Ease(Ease::Linear).From();
    Scene::Step(0.25f);
    EXPECT_FLOAT_EQ(object->Scale.x, 2.5f);
    Scene::Step(1);
    EXPECT_FLOAT_EQ(object->Scale.x, 1);
}

TEST_F(TweenTest, RotatesTheShorterWay) {
    object->Rotation = glm::quat(glm::radians(glm::vec3(0, 350, 0)));
    TweenAngles(*object, {0, 10, 0}, 1).Ease(Ease::Linear);
    Scene::Step(0.5f);
    EXPECT_NEAR((object->Rotation * glm::vec3(0, 0, 1)).z, 1, 1e-4);
}

TEST_F(TweenTest, ASequenceRunsItsPartsInOrder) {
    Sequence sequence;
    sequence.Append(TweenPosition(*object, {1, 0, 0}, 1).Ease(Ease::Linear).OnComplete(Tell('a')))
        .Join(TweenScale(*object, glm::vec3(2), 0.5f).Ease(Ease::Linear).OnComplete(Tell('b')))
        .Wait(1)
        .Call(Tell('w'))
        .Append(TweenPosition(*object, {5, 0, 0}, 1).Ease(Ease::Linear).OnComplete(Tell('d')))
        .OnComplete(Tell('e'));
    Steps(0.5f);
    EXPECT_NEAR(object->Position.x, 0.5f, 1e-4);
    EXPECT_NEAR(object->Scale.x, 2, 1e-4);
    Steps(1);
    EXPECT_EQ(told, "ba");
    EXPECT_NEAR(object->Position.x, 1, 1e-4);
    Steps(1);
    EXPECT_NEAR(object->Position.x, 3, 1e-3); // starts from the end value of the first tween
    Steps(0.6f);
    EXPECT_EQ(told, "bawde");
}

TEST_F(TweenTest, ASequenceCanLoop) {
    for (bool isPingPong : {false, true}) {
        object->Position = {0, 0, 0};
        Sequence sequence;
        sequence.Append(TweenPosition(*object, {1, 0, 0}, 1).Ease(Ease::Linear))
            .Append(TweenPosition(*object, {1, 1, 0}, 1).Ease(Ease::Linear))
            .Loops(-1, isPingPong);
        Steps(2.5f);
        EXPECT_NEAR(object->Position.x, isPingPong ? 1 : 0.5f, 1e-3);
        EXPECT_NEAR(object->Position.y, isPingPong ? 0.5f : 0, 1e-3);
        Steps(1);
        EXPECT_NEAR(object->Position.x, isPingPong ? 0.5f : 1, 1e-3);
        EXPECT_NEAR(object->Position.y, isPingPong ? 0 : 0.5f, 1e-3);
        sequence.Kill();
    }
}

TEST_F(TweenTest, CanBeKilledOrCompletedInItsCallbacks) {
    enum class How { Kill, Complete };
    for (How how : {How::Kill, How::Complete})
        for (int where = 0; where < 3; ++where) {
            told.clear();
            object->Position = {0, 0, 0};
            object->Scale = {1, 1, 1};
            auto sequence = std::make_shared<Sequence>();
            auto end = [=] { how == How::Kill ? sequence->Kill() : sequence->Complete(); };
            Tween first = TweenPosition(*object, {1, 0, 0}, 0.2f);
            if (where == 0) first.OnStart(end);
            if (where == 1) first.OnUpdate([=](float) { end(); });
            if (where == 2) first.OnComplete(end);
            sequence->Append(first)
                .Append(TweenScale(*object, glm::vec3(2), 1).Loops(-1)) // endless: ends only with the sequence
                .OnComplete(Tell('c'))
                .OnKill(Tell('k'));
            Steps(1);
            EXPECT_EQ(told, how == How::Kill ? "k" : "ck") << where;
            EXPECT_FALSE(sequence->IsAlive());
            EXPECT_EQ(object->Scale.x, how == How::Complete ? 2 : 1);
            *sequence = Sequence();
            sequence->Kill();
        }
}

TEST_F(TweenTest, SeveralRunOnOneTarget) {
    TweenNamed(*object, "Position.x", glm::vec4(1), 1).Ease(Ease::Linear);
    TweenNamed(*object, "Position.y", glm::vec4(2), 1).Ease(Ease::Linear);
    Scene::Step(0.5f);
    EXPECT_EQ(object->Position, glm::vec3(0.5f, 1, 0));
    KillTweens(*object);
    Scene::Step(0.5f);
    EXPECT_EQ(object->Position, glm::vec3(0.5f, 1, 0));
}

} // namespace
} // namespace engine
