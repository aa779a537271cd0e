#include "engine/animation/skeleton.h"

#include <gtest/gtest.h>

#include "engine/animation/animator.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene.h"

namespace engine {
namespace {

// Each state of the heroes' controller has a distinct pose, and afterwards the character returns to its rest pose.
TEST(Skeleton, HeroesHaveAPoseForEachState) {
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
    const std::pair<const char*, int> states[] = {
        {"Fall", 0},     {"Death", 0},     {"Pick", 0},     {"Win", 0},      {"Aim", 1},   {"Attack", 1},
        {"Reload", 1},   {"SwitchOut", 1}, {"SwitchIn", 1}, {"PreSpell", 1}, {"Spell", 1}, {"Drink", 1},
        {"Throwing", 1}, {"Throw", 1},     {"Charge", 2},   {"Roll", 2},     {"Hit", 3}};
    for (auto [state, layer] : states) {
        animator.Play(state, layer, 0.4f);
        Scene::Step(0.01f);
        EXPECT_GT(difference(model.Joints, still), 0.1f) << state;
        animator.Rebind();
        Scene::Step(0);
        EXPECT_LT(difference(model.Joints, still), 1e-3f) << state;
    }
    // Derived controllers with other clips.
    for (const char* each : {"Fists", "Pistol", "Shotgun", "Long rifle", "Submachine gun"}) {
        animator.SetController(std::string("Animations/Hero|") + each);
        EXPECT_GT(animator.ParameterCount(), 30) << each;
    }
    animator.SetController("Animations/Hero|Hero");
    for (int i = 0; i < 5; ++i) {
        object.Position.z += 0.2f;
        Scene::Step(0.05f);
    }
    EXPECT_GT(difference(model.Joints, still), 0.3f); // the walk animation is visible
    object.Destroy();
    Scene::Step(0);
}

} // namespace
} // namespace engine
