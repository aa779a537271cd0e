#include "engine/animation/skeleton.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/constants.hpp>
#include <glm/gtc/matrix_transform.hpp>
#include <glm/gtc/quaternion.hpp>

#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/renderer.h"
#include "engine/scene/maths.h"
#include "engine/scene/scene.h"

namespace engine {

COMPONENT(Skeleton, Component, body, head, armL, armR, legL, legR, arms, hand, turn, shift, eyes, mouth, stride,
          isArmed, recoil, ground)

using glm::mat4, glm::vec3, glm::vec2;

static mat4 Turned(vec3 pivot, vec3 degrees) {
    if (degrees == vec3(0)) return mat4(1);
    return glm::translate(mat4(1), pivot) * glm::mat4_cast(FromAngles(degrees)) * glm::translate(mat4(1), -pivot);
}

void Skeleton::OnEnable() {
    m_last = Ground().WorldPosition();
    m_velocity = vec2(0);
    m_hips = 0;
    m_isBack = false;
    m_chance = glm::fract(0.37f * (m_last.x + m_last.z));
    m_untilBlink = 1 + 3 * m_chance;
}

void Skeleton::Walk(float seconds) {
    constexpr float MaxSpeed = 9, StepsPerMetre = 2.6f; // units per second; phase in radians: a step each 1.2 m
    vec3 delta = Ground().WorldPosition() - m_last;
    m_last += delta;
    if (seconds <= 0) return;
    delta.y = 0;
    const float speed = glm::length(delta) / seconds;
    if (glm::length(delta) > 3) delta = vec3(0); // teleported: no walking
    if (speed > MaxSpeed) delta *= MaxSpeed / speed;
    const vec3 seen = glm::inverse(Ground().WorldRotation()) * delta / seconds;
    m_velocity += (vec2(seen.x, seen.z) - m_velocity) * std::min(1.f, 12 * seconds);

    // The hips turn towards the movement by at most 90 degrees; beyond that, the character walks backwards.
    float hips = 0;
    if (glm::length(m_velocity) > 0.4f) {
        const float angle = std::atan2(m_velocity.x, m_velocity.y), quarter = glm::half_pi<float>();
        m_isBack = std::abs(angle) > quarter * (m_isBack ? 0.9f : 1.1f);
        hips = m_isBack ? angle - std::copysign(2 * quarter, angle) : angle;
    }
    m_hips += (hips - m_hips) * std::min(1.f, 14 * seconds);
    m_phase += glm::length(delta) * StepsPerMetre * (m_isBack ? -1.f : 1.f);
}

// At random intervals, so that characters don't blink in unison.
void Skeleton::Blink(float seconds) {
    constexpr float Closed = 0.13f, MinInterval = 1.8f, Spread = 3; // in seconds
    m_untilBlink -= seconds;
    if (m_untilBlink > -Closed) return;
    m_chance = glm::fract(m_chance + 0.618f + 0.37f * (m_last.x + m_last.z));
    m_untilBlink = MinInterval + Spread * m_chance;
}

void Skeleton::Look(JointPose& pose) const {
    auto scaled = [](Joint joint, vec3 size) {
        const vec3 pivot = JointPivots[joint];
        return glm::scale(glm::translate(mat4(1), pivot), size) * glm::translate(mat4(1), -pivot);
    };
    constexpr float Shut = 0.14f; // closed eyes remain visible as a line
    const float open = m_untilBlink < 0 ? 0 : std::clamp(eyes, 0.f, 1.5f);
    pose[JointEyes] = pose[JointHead] * scaled(JointEyes, {1, std::max(open, Shut), 1});
    const float strength = std::clamp(std::abs(mouth), 0.2f, 2.5f);
    pose[JointMouth] = pose[JointHead] * Turned(JointPivots[JointMouth], {0, 0, mouth < 0 ? 180.f : 0.f}) *
                       scaled(JointMouth, {0.6f + 0.4f * strength, strength, 1});
}

void Skeleton::OnLateFrame() {
    auto* model = Owner().Get<CharacterModel>();
    if (!model) return;
    Walk(Time::Delta());
    Blink(Time::Delta());
    JointPose pose = WalkPose(m_phase, glm::length(m_velocity) * stride, isArmed, recoil, m_hips, m_isBack);
    // Joints attached to the body follow it before their own rotation is applied.
    const mat4 was = pose[JointBody], whole = glm::translate(mat4(1), shift) * Turned(vec3(0), turn);
    const mat4 is = was * Turned(JointPivots[JointBody], body), moved = is * glm::inverse(was);
    const mat4 carried = is * Turned({0, JointPivots[JointArmL].y, 0}, arms) * glm::inverse(was);
    const mat4 inHand = glm::inverse(pose[JointArmR]) * pose[JointHand];
    pose[JointBody] = is;
    pose[JointHead] = moved * pose[JointHead] * Turned(JointPivots[JointHead], head);
    Look(pose);
    pose[JointArmL] = carried * pose[JointArmL] * Turned(JointPivots[JointArmL], armL);
    pose[JointArmR] = carried * pose[JointArmR] * Turned(JointPivots[JointArmR], armR);
    pose[JointHand] = pose[JointArmR] * inHand * Turned(vec3(0), hand);
    pose[JointLegL] = pose[JointLegL] * Turned(JointPivots[JointLegL], legL);
    pose[JointLegR] = pose[JointLegR] * Turned(JointPivots[JointLegR], legR);
    for (mat4& joint : pose) joint = whole * joint;
    model->Pose(pose);
}

} // namespace engine
