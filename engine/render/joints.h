#pragma once
#include <array>
#include <glm/mat4x4.hpp>
#include <string_view>

// The skeleton shared by all characters. Each shape of a model follows one joint rigidly, without skinning
// weights.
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

// A procedural walk cycle: legs and arms swing in opposite directions, and the body bobs once per step and leans
// forward, or back if isBack. A phase of 2 pi is two steps. For sideways movement, the hips turn by `hips` (radians, to
// the right) and the body leans that way.
JointPose WalkPose(float phase, float speed, bool armed, float recoil, float hips = 0, bool isBack = false);
JointPose RestPose();

} // namespace engine
