#include "client/bridge/camera_shake.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "common/errors.h"
#include "engine/reflect/register.h"
#include "engine/scene/maths.h"
#include "engine/scene/object.h"
#include "engine/scene/random.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/sim_game.h"
#include "sim/model/component_list.h"
#include "sim/model/events.h"

namespace client {

using namespace engine;
using lockstep::Pose3D;
using sim::ShakeReceiver, sim::ShakeType;

COMPONENT(CameraShake, Component, type, time, amount)

void CameraShake::Init(Object& camera) {
    Instance = this;
    m_camera = &camera;
    m_offset = glm::vec3(0);
    m_total = 0;
    Owner().SetActive(true);
}

void CameraShake::MainCameraShake(const sim::ShakeInfo& info) {
    if (Instance) Instance->Shake(info);
}

static bool IsNear(sim::EventTriggerCameraShake& event) {
    const lockstep::FrameCore* frame = event.Game().VerifiedFrame();
    const Pose3D* pose = frame ? frame->TryGet<Pose3D>(CameraFollow::Followed()) : nullptr;
    return pose && (event.ShakePos - pose->Position).SqrLength() < event.ShakeRange * event.ShakeRange;
}

void CameraShake::OnEnable() {
    lockstep::SimEventDispatcher::Subscribe<sim::EventTriggerCameraShake>(this, [](auto& event) {
        switch (event.ShakeReceiver) {
        case ShakeReceiver::Self:
            if (!CameraFollow::IsSelf(event.Entity)) return;
            break;
        case ShakeReceiver::All:
            if (!IsNear(event)) return;
            break;
        default:
            throw common::ArgumentOutOfRangeError("ShakeReceiver");
        }
        MainCameraShake(event.ShakeInfo);
    });
}

void CameraShake::OnDisable() {
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    m_offset = glm::vec3(0); // else the next battle's camera would be displaced
    m_total = 0;
}

void CameraShake::SetShakeType(ShakeType to) {
    type = to;
    m_correct = {to == ShakeType::TopBottom ? 0 : 1, to == ShakeType::LeftRight ? 0 : 1};
}

void CameraShake::Shake(const sim::ShakeInfo& info) {
    const bool isGiven = info.ShakeTime != 0;
    m_total = isGiven ? ToFloat(info.ShakeTime) : time;
    m_strength = isGiven ? ToFloat(info.ShakeAmount) : amount;
    SetShakeType(isGiven ? info.ShakeType : type);
    m_elapsed = 0;
    m_last = glm::vec2(0);
    Step();
}

void CameraShake::OnFrame() {
    if (m_total <= 0) return;
    m_elapsed += Time::Delta();
    Step();
}

// Moves towards random points at a decreasing speed.
void CameraShake::Step() {
    if (m_elapsed >= m_total) {
        m_offset = glm::vec3(0);
        m_total = 0;
        return;
    }
    const float decay = (m_total - m_elapsed) / m_total, place = float(std::fmod(Time::Now(), 1000.) * 2000);
    glm::vec2 direction = glm::vec2(Random::Noise(place), Random::Noise(place + 100)) * 2.f - 1.f;
    if (decay >= 1) direction = Normalized(direction);
    const glm::vec2 target = direction * m_strength * m_correct, left = target - m_last;
    const float step = decay * m_strength;
    m_last = glm::length(left) > step ? m_last + Normalized(left) * step : target;
    m_offset = m_camera->WorldRotation() * glm::vec3(m_last, 0);
}

} // namespace client
