#include "engine/render/walk.h"

#include <cmath>
#include <glm/gtc/matrix_transform.hpp>

namespace engine {
using glm::mat4, glm::vec3;

std::array<mat4, JointCount> WalkPose(float phase, float speed, bool armed, float recoil) {
    std::array<mat4, JointCount> j;
    auto turn = [](Joint k, vec3 a, vec3 shift = vec3(0)) {
        mat4 m = glm::translate(mat4(1), Pivots[k] + shift);
        m = glm::rotate(glm::rotate(glm::rotate(m, a.y, vec3(0, 1, 0)), a.x, vec3(1, 0, 0)), a.z, vec3(0, 0, 1));
        return glm::translate(m, -Pivots[k]);
    };
    float s = std::sin(phase), go = std::min(speed / 4, 1.f);
    vec3 bob(0, .07f * go * std::abs(std::cos(phase)), 0);
    j[JointRoot] = mat4(1);
    mat4 body = turn(JointBody, {.16f * go, .12f * s * go, 0}, bob);
    j[JointBody] = body;
    j[JointHead] = body * turn(JointHead, {-.1f * go, -.1f * s * go, 0});
    j[JointLegL] = turn(JointLegL, {s * 1.0f * go, 0, 0}, bob * .5f), j[JointLegR] = turn(JointLegR, {-s * 1.0f * go, 0, 0}, bob * .5f);
    vec3 back(0, 0, -.12f * recoil);
    j[JointArmL] = body * turn(JointArmL, {armed ? 0.f : -s * go, 0, 0}, back), j[JointArmR] = body * turn(JointArmR, {armed ? 0.f : s * go, 0, 0}, back);
    j[JointHand] = body * glm::translate(mat4(1), Pivots[JointHand] + back);
    return j;
}


} // namespace engine
