#include "client/bridge/entity_view_base.h"

#include <glm/gtc/quaternion.hpp>

#include "client/bridge/numbers.h"
#include "engine/reflect/register.h"
#include "engine/scene/object.h"
#include "lockstep/frame/components.h"
#include "lockstep/session/sim_game.h"

namespace client {

COMPONENT(EntityViewBase, engine::Component, ManualDisposal)

void EntityViewBase::Place(SimGame& game, bool interpolatePosition, bool interpolateRotation) {
    lockstep::FrameCore* frame = game.VerifiedFrame();
    const auto* pose = frame ? frame->TryGet<lockstep::Pose3D>(EntityHandle) : nullptr;
    if (!pose) return;
    if (int tick = frame->Number(); tick != m_tick) {
        m_from = m_to;
        m_fromRotation = m_toRotation;
        m_to = ToScene(pose->Position);
        m_toRotation = ToScene(pose->Rotation);
        // A new view, or ticks were skipped: nothing to interpolate.
        if (tick != m_tick + 1) {
            m_from = m_to;
            m_fromRotation = m_toRotation;
        }
        m_tick = tick;
    }
    const float part = float(game.TickFraction());
    Apply(interpolatePosition ? glm::mix(m_from, m_to, part) : m_to,
          interpolateRotation ? glm::slerp(m_fromRotation, m_toRotation, part) : m_toRotation, glm::vec3(0),
          glm::quat(1, 0, 0, 0));
}

void EntityViewBase::Apply(glm::vec3 position, glm::quat rotation, glm::vec3 error, glm::quat errorRotation) {
    Owner().Position = position + error;
    Owner().Rotation = errorRotation * rotation;
}

void EntityViewBase::SetTargetPosition(glm::vec3 position, bool atOnce) {
    m_target = position;
    if (!atOnce) return;
    Owner().Position = position;
    m_from = m_to = position;
    m_tick = 0; // the rotation isn't interpolated either
}

} // namespace client
