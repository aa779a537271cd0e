#include "tools/training/raycast_sensor.h"

#include <cmath>

#include "sim/combat/combat_utils.h"
#include "sim/match/physics_query_system.h"
#include "sim/model/events.h"
#include "sim/model/movable.h"
#include "tools/training/duv_agent.h"

namespace training {

using lockstep::FromFloat;

RaycastSensor::RaycastSensor(DUVAgent& agent, const RaycastSensorComponent& settings)
    : BattleSensor(agent, settings.m_SensorName) {
    Set(settings);
}

// The simulation's ray angles are polar: 90 degrees is ahead.
void RaycastSensor::Set(const RaycastSensorComponent& settings) {
    m_hitType = settings.m_RayHitType;
    m_input.RayForward = FromFloat(settings.m_RayForward);
    m_input.RayHeight = FromFloat(settings.m_RayHeight);
    m_input.RayLength = FromFloat(settings.m_RayLength);
    m_input.RayAngles.clear();
    const int side = settings.m_RaysPerDirection;
    for (int i = -side; i <= side; ++i)
        m_input.RayAngles.push_back(FromFloat(90 + (side ? float(i) * settings.m_MaxRayDegrees / float(side) : 0)));
    if (size_t(m_input.OutputSize()) != m_observations.size()) m_observations.assign(size_t(m_input.OutputSize()), 0);
}

void RaycastSensor::Update() { m_agent.AskForRays(); }

void RaycastSensor::Receive(int index, const sim::EventRaycastResult& result) {
    sim::Frame* frame = Frame();
    const size_t angle = size_t(result.AngleIndex);
    if (!frame || result.RayIndex != index || angle >= m_input.RayAngles.size()) return;
    const sim::Pose3D* pose = frame->TryGet<sim::Pose3D>(result.Entity);
    if (!pose) return;
    if (m_outputs.size() != m_input.RayAngles.size()) m_outputs.assign(m_input.RayAngles.size(), {});

    const sim::FixedVector3 start{0, m_input.RayHeight, m_input.RayForward};
    const sim::FixedVector3 end =
        start + sim::PhysicsQuerySystem::PolarToCartesian3D(m_input.RayLength, m_input.RayAngles[angle]);
    const sim::Movable* movable = frame->TryGet<sim::Movable>(result.Entity);
    auto toWorld = [&](sim::FixedVector3 local) {
        return movable && movable->MoveDirection != sim::FixedVector3()
                   ? sim::CombatUtils::TransformPointWithDir(pose->Position, local, movable->MoveDirection)
                   : pose->TransformPoint(local);
    };
    const int hit = TrainingUtils::GetHitObstacleIndex(*frame, result.Hit, m_hitType);
    RaycastOutput& output = m_outputs[angle];
    output.HasHit = hit >= 0;
    output.Start = ToFloats(toWorld(start));
    output.End = ToFloats(hit >= 0 ? result.Hit[hit].Point : toWorld(end));
    const Vec3 delta{output.End.X - output.Start.X, output.End.Y - output.Start.Y, output.End.Z - output.Start.Z};
    output.Distance = std::sqrt(delta.X * delta.X + delta.Y * delta.Y + delta.Z * delta.Z);
}

int RaycastSensor::Write(learning::ObservationWriter& writer) {
    Clear();
    for (size_t i = 0; i < m_outputs.size() && i * 2 < m_observations.size(); ++i) {
        m_observations[i * 2] = m_outputs[i].HasHit;
        m_observations[i * 2 + 1] = m_outputs[i].Distance;
    }
    return BattleSensor::Write(writer);
}

} // namespace training
