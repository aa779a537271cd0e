#include "client/input/touch_aim_assist.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

#include "client/bridge/aim_assist.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/input/joystick.h"
#include "engine/scene/maths.h"
#include "engine/scene/time.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/weapon_config.h"

namespace client {

using glm::vec2;

static float DegreesBetween(vec2 from, vec2 to) { // signed, counter-clockwise; 0 when either has no length
    const float both = glm::dot(from, from) * glm::dot(to, to);
    if (both < 1e-15f) return 0;
    const float angle = glm::degrees(std::acos(std::clamp(glm::dot(from, to) / std::sqrt(both), -1.f, 1.f)));
    return from.x * to.y - from.y * to.x < 0 ? -angle : angle;
}

// --- Turning to an enemy

void DragAssist::Begin(vec2 at) {
    m_restsAt = at;
    m_axis = vec2(0);
    if (const sim::Frame* frame = VorlanTools::GetFrameVerified()) m_restsSince = frame->Number();
}

vec2 DragAssist::Turn(sim::Frame& frame, lockstep::EntityHandle shooter, const sim::WeaponData* weapon, Joystick& stick,
                      vec2 axis) {
    return m_axis = weapon ? Toward(frame, shooter, *weapon, stick, axis) : axis;
}

vec2 DragAssist::Toward(sim::Frame& frame, lockstep::EntityHandle shooter, const sim::WeaponData& weapon,
                        Joystick& stick, vec2 axis) {
    if (glm::distance(stick.lastPosition, m_restsAt) > ToFloat(weapon.autoAimThreshold)) {
        m_restsAt = stick.lastPosition;
        m_restsSince = frame.Number();
        return axis;
    }
    if (float(frame.Number() - m_restsSince) - ToFloat(weapon.autoAimDelay) <= 0) return axis;
    if (m_axis == vec2(0)) {
        const auto* movable = frame.TryGet<sim::Movable>(shooter);
        if (movable) m_axis = ToScene(movable->Move);
        const auto* pose = frame.TryGet<lockstep::Pose3D>(shooter);
        if (m_axis == vec2(0) && pose) m_axis = ToScene(pose->Forward().XZ());
    }
    const float range = ToFloat(sim::WeaponConfig::GetRange(frame, shooter));
    const vec2 target = AimAssist::GetNearestInCamera3(m_axis, ToFloat(weapon.autoAimWidth), range, m_target);
    if (glm::dot(target, target) < 1e-10f) {
        m_restsSince = frame.Number();
        return axis;
    }
    const float maxTurn = engine::Time::Delta() * ToFloat(weapon.autoAimSpeed);
    const float turn = glm::radians(std::clamp(DegreesBetween(m_axis, target), -maxTurn, maxTurn));
    const float c = std::cos(turn), s = std::sin(turn);
    const vec2 turned{m_axis.x * c - m_axis.y * s, m_axis.x * s + m_axis.y * c};
    const float reach = glm::distance(stick.lastPosition, stick.downPos);
    stick.downPos = stick.lastPosition - engine::Normalized(turned) * reach;
    stick.onUpdateDownPos.Raise(stick.downPos);
    return turned;
}

// --- Intended direction

vec2 SlipGuard::Intended(vec2 newest, int kept, float intendedDegrees) {
    m_directions.push_back(newest);
    if (int(m_directions.size()) > kept + 1) m_directions.erase(m_directions.begin());
    for (size_t i = m_directions.size() - 1; i > 0; --i)
        if (std::abs(DegreesBetween(m_directions[i - 1], m_directions[i])) > intendedDegrees) return m_directions[i];
    return m_directions.front();
}

} // namespace client
