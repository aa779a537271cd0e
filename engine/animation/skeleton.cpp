#include "engine/animation/skeleton.h"

#include <glm/gtc/matrix_transform.hpp>
#include <glm/gtc/quaternion.hpp>

#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/renderer.h"
#include "engine/scene/maths.h"
#include "engine/scene/scene.h"

namespace engine {

COMPONENT(Skeleton, Component, body, head, armL, armR, legL, legR, hand, turn, shift, stride, isArmed, recoil)

using glm::mat4, glm::vec3;

static mat4 Turned(vec3 pivot, vec3 degrees) {
    if (degrees == vec3(0)) return mat4(1);
    return glm::translate(mat4(1), pivot) * glm::mat4_cast(FromAngles(degrees)) * glm::translate(mat4(1), -pivot);
}

void Skeleton::OnEnable() {
    m_last = Owner().WorldPosition();
    m_speed = 0;
}

void Skeleton::OnLateFrame() {
    auto* model = Owner().Get<CharacterModel>();
    if (!model) return;
    vec3 way = Owner().WorldPosition() - m_last;
    m_last += way;
    float seconds = Time::Delta(), distance = glm::length(vec3(way.x, 0, way.z));
    if (distance > 3) distance = 0; // it was put elsewhere
    if (seconds > 0) m_speed += (distance / seconds - m_speed) * std::min(1.f, 12 * seconds);
    m_phase += distance * 2.6f; // a step each 1.2 m

    JointPose pose = WalkPose(m_phase, m_speed * stride, isArmed, recoil);
    // What hangs on the body follows it, then turns by itself.
    mat4 was = pose[JointBody], whole = glm::translate(mat4(1), shift) * Turned(vec3(0), turn);
    mat4 is = was * Turned(JointPivots[JointBody], body), moved = is * glm::inverse(was);
    pose[JointBody] = is;
    const std::pair<Joint, vec3> hanging[] = {
        {JointHead, head}, {JointArmL, armL}, {JointArmR, armR}, {JointHand, hand}};
    for (auto [joint, degrees] : hanging) pose[joint] = moved * pose[joint] * Turned(JointPivots[joint], degrees);
    pose[JointLegL] = pose[JointLegL] * Turned(JointPivots[JointLegL], legL);
    pose[JointLegR] = pose[JointLegR] * Turned(JointPivots[JointLegR], legR);
    for (mat4& joint : pose) joint = whole * joint;
    model->Pose(pose);
}

} // namespace engine
