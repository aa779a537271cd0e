#pragma once
#include <array>
#include <glm/mat4x4.hpp>
#include <string_view>

// The joints that every character shares; a shape of a model names one and follows it rigidly.
namespace engine {

enum Joint {
    JointRoot,
    JointBody,
    JointHead,
    JointArmL,
    JointArmR,
    JointLegL,
    JointLegR,
    JointHand,
    JointEyes,
    JointMouth,
    JointCount
};
extern const glm::vec3 JointPivots[JointCount];
extern const std::string_view JointNames[JointCount];
using JointPose = std::array<glm::mat4, JointCount>;

// A walk computed from the way: legs and arms swing against each other, the body bobs twice a step and leans. Who goes
// aside turns his hips there (radians, to the right) and leans that way.
JointPose WalkPose(float phase, float speed, bool armed, float recoil, float hips = 0, bool isBack = false);
JointPose RestPose();

} // namespace engine
