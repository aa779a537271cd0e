#include "engine/render/joints.h"

#include <cmath>
#include <glm/gtc/matrix_transform.hpp>

namespace engine {
using glm::mat4, glm::vec3;

const vec3 JointPivots[JointCount] = {{0, 0, 0},       {0, .55f, 0},    {0, 1.1f, 0},   {-.28f, .95f, 0},
                                      {.28f, .95f, 0}, {-.14f, .5f, 0}, {.14f, .5f, 0}, {.1f, .8f, .42f}};
const std::string_view JointNames[JointCount] = {"Root", "Body", "Head", "ArmL", "ArmR", "LegL", "LegR", "Hand"};

JointPose WalkPose(float phase, float speed, bool armed, float recoil) {
    // Around the joint's own point; angles by axis, Y first.
    auto turn = [](Joint joint, vec3 angles, vec3 shift = vec3(0)) {
        mat4 out = glm::translate(mat4(1), JointPivots[joint] + shift);
        out = glm::rotate(out, angles.y, vec3(0, 1, 0));
        out = glm::rotate(out, angles.x, vec3(1, 0, 0));
        out = glm::rotate(out, angles.z, vec3(0, 0, 1));
        return glm::translate(out, -JointPivots[joint]);
    };
    const float swing = std::sin(phase), effort = std::min(speed / 4, 1.f);
    const vec3 bob(0, .07f * effort * std::abs(std::cos(phase)), 0), back(0, 0, -.12f * recoil);
    const float step = swing * effort, arms = armed ? 0 : step;
    const mat4 body = turn(JointBody, {.16f * effort, .12f * step, 0}, bob);
    JointPose pose;
    pose[JointRoot] = mat4(1);
    pose[JointBody] = body;
    pose[JointHead] = body * turn(JointHead, {-.1f * effort, -.1f * step, 0});
    pose[JointLegL] = turn(JointLegL, {step, 0, 0}, bob * .5f);
    pose[JointLegR] = turn(JointLegR, {-step, 0, 0}, bob * .5f);
    pose[JointArmL] = body * turn(JointArmL, {-arms, 0, 0}, back);
    pose[JointArmR] = body * turn(JointArmR, {arms, 0, 0}, back);
    pose[JointHand] = body * glm::translate(mat4(1), JointPivots[JointHand] + back);
    return pose;
}
JointPose RestPose() { return WalkPose(0, 0, false, 0); }

} // namespace engine
