#include "engine/render/joints.h"

#include <cmath>
#include <glm/gtc/matrix_transform.hpp>

namespace engine {
using glm::mat4, glm::vec3;

const vec3 JointPivots[JointCount] = {{0, 0, 0},        {0, .55f, 0},    {0, 1.1f, 0},   {-.28f, .95f, 0},
                                      {.28f, .95f, 0},  {-.14f, .5f, 0}, {.14f, .5f, 0}, {.1f, .8f, .42f},
                                      {0, 1.38f, .31f}, {0, 1.225f, .3f}};
const std::string_view JointNames[JointCount] = {"Root", "Body", "Head", "ArmL", "ArmR",
                                                 "LegL", "LegR", "Hand", "Eyes", "Mouth"};

JointPose WalkPose(float phase, float speed, bool armed, float recoil, float hips, bool isBack) {
    // Rotates about the joint's pivot; angles in radians, applied about Z first, then X, then Y.
    auto turn = [](Joint joint, vec3 angles, vec3 shift = vec3(0)) {
        mat4 out = glm::translate(mat4(1), JointPivots[joint] + shift);
        out = glm::rotate(out, angles.y, vec3(0, 1, 0));
        out = glm::rotate(out, angles.x, vec3(1, 0, 0));
        out = glm::rotate(out, angles.z, vec3(0, 0, 1));
        return glm::translate(out, -JointPivots[joint]);
    };
    const float swing = std::sin(phase), passing = std::cos(phase), effort = std::min(speed / 4, 1.f);
    const vec3 bob(0, .07f * effort * std::abs(passing), 0), back(0, 0, -.12f * recoil);
    const float step = swing * effort, arms = armed ? 0 : step, lean = (isBack ? -.1f : .16f) * effort;
    const float lift = .12f * effort * passing; // raises the foot that moves forward
    const mat4 hipRotation = glm::rotate(mat4(1), hips, vec3(0, 1, 0));
    const mat4 body =
        turn(JointBody, {lean * std::cos(hips), .12f * step * std::cos(hips), -lean * std::sin(hips)}, bob);
    JointPose pose;
    pose[JointRoot] = mat4(1);
    pose[JointBody] = body;
    pose[JointHead] = pose[JointEyes] = pose[JointMouth] = body * turn(JointHead, {-.6f * lean, -.1f * step, 0});
    pose[JointLegL] = hipRotation * turn(JointLegL, {step, 0, 0}, bob * .5f + vec3(0, std::max(0.f, -lift), 0));
    pose[JointLegR] = hipRotation * turn(JointLegR, {-step, 0, 0}, bob * .5f + vec3(0, std::max(0.f, lift), 0));
    pose[JointArmL] = body * turn(JointArmL, {-arms, 0, 0}, back);
    pose[JointArmR] = body * turn(JointArmR, {arms, 0, 0}, back);
    // Held objects follow the right arm.
    pose[JointHand] = pose[JointArmR] * glm::translate(mat4(1), JointPivots[JointHand]);
    return pose;
}
JointPose RestPose() { return WalkPose(0, 0, false, 0); }

} // namespace engine
