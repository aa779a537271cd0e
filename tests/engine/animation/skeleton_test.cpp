#include "engine/animation/skeleton.h"

#include <gtest/gtest.h>

#include "engine/animation/animator.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene.h"

namespace engine {
namespace {

// Every state of the heroes' controller poses the figure differently, and each leads back to where it stood.
TEST(Skeleton, HeroesShowWhatTheyDo) {
    Object& object = NewObject("Hero");
    auto& model = object.Add<CharacterModel>();
    object.Add<Skeleton>();
    auto& animator = object.Add<Animator>();
    animator.SetController("Animations/Hero|Hero");
    ASSERT_GT(animator.ParameterCount(), 30);
    auto difference = [](const JointPose& a, const JointPose& b) {
        float sum = 0;
        for (int joint = 0; joint < JointCount; ++joint)
            for (int column = 0; column < 4; ++column)
                sum += glm::length(a[size_t(joint)][column] - b[size_t(joint)][column]);
        return sum;
    };
    Scene::Step(0);
    JointPose still = model.Joints;
    for (const char* state : {"Aim", "Attack", "Reload", "SwitchOut", "SwitchIn", "Fall", "Death", "PreSpell", "Spell",
                              "Drink", "Throwing", "Throw", "Pick", "Win"}) {
        animator.Play(state, 0, 0.4f);
        Scene::Step(0.01f);
        EXPECT_GT(difference(model.Joints, still), 0.1f) << state;
        animator.Rebind();
        Scene::Step(0);
        EXPECT_LT(difference(model.Joints, still), 1e-3f) << state;
    }
    for (int i = 0; i < 5; ++i) {
        object.Position.z += 0.2f;
        Scene::Step(0.05f);
    }
    EXPECT_GT(difference(model.Joints, still), 0.3f); // it walks
    object.Destroy();
    Scene::Step(0);
}

} // namespace
} // namespace engine
