#include "tools/training/mode_sensors.h"

#include <cmath>

#include "sim/match/common_ex_fruit.h"
#include "sim/match/squad_utils.h"
#include "sim/match/versus_system.h"
#include "sim/match/versus_util.h"
#include "sim/model/knapsack.h"
#include "sim/model/poison_circle.h"
#include "sim/model/versus.h"
#include "tools/training/duv_agent.h"
#include "tools/training/env_scene_controller.h"
#include "tools/training/training_utils.h"

namespace training {

using namespace sim;
using lockstep::ToFloat;
using TrainingUtils::Normalized;

ModeSensor::ModeSensor(DUVAgent& agent, const ModeSensorComponent& settings)
    : BattleSensor(agent, settings.m_SensorName) {
    if (settings.m_ModeType != ModeSensorType::Versus) throw common::ArgumentOutOfRangeError("ModeType");
    m_observations.assign(ModeSensorComponent::VersusSensorSize, 0);
}

void ModeSensor::Update() {
    Clear();
    if (sim::Frame* frame = Frame()) UpdateVersusData(*frame, m_agent.OwnBody().Entity());
}

static float CarriedValue(sim::Frame& frame, EntityHandle entity) {
    const bool isVersus = frame.Has<VersusInfo>(frame.Global()->PoisonCircleEntity);
    return isVersus && frame.Has<Knapsack>(entity) ? float(CommonEx::CalcFruitValue(frame, entity)) : 0;
}

void ModeSensor::UpdateVersusData(sim::Frame& frame, EntityHandle entity) {
    const Pose3D* pose = frame.TryGet<Pose3D>(entity);
    if (!pose) return;
    size_t next = 0;
    auto put = [&](float value) { // drops what doesn't fit, on maps with more than three generators
        if (next < m_observations.size()) m_observations[next++] = value;
    };
    const VersusSettleData areas[] = {VersusUtil::GetVersusSettleData(frame, 0),
                                      VersusUtil::GetVersusSettleData(frame, 1)};
    const FixedNum away[] = {(areas[0].Pos - pose->Position).SqrLength(), (areas[1].Pos - pose->Position).SqrLength()};
    const size_t nearest = away[0] < away[1] ? 0 : 1;
    const Vec3 centre = ToFloats(areas[nearest].Pos);
    const float radius = ToFloat(areas[nearest].Radius), square = ToFloat(away[nearest]);
    put(centre.X / Normalized);
    put(centre.Z / Normalized);
    put(square <= radius * radius ? 1 : radius * radius / square);
    put(VersusSystem::IsInBan(frame));
    for (auto [tree, generator] : frame.All<FruitGenerator>()) {
        const Pose3D* at = frame.TryGet<Pose3D>(tree);
        if (!at) continue;
        put(ToFloat(lockstep::Distance(at->Position, pose->Position)) / Normalized);
        put(float(CommonEx::GetFruitPrice(frame, generator->FruitID)));
    }
    put(CarriedValue(frame, entity) / Normalized);
    EnvSceneController* scene = m_agent.Scene;
    const int team = SquadUtils::Flag(frame, entity);
    const TeamData *own = scene && team > 0 ? scene->TryGetTeam(team) : nullptr,
                   *enemy = scene ? scene->TryGetEnemyTeam(team) : nullptr;
    put(own ? float(own->Score) / Normalized : 0);
    put(enemy ? float(enemy->Score) / Normalized : 0);
    if (const EntitySensor* enemies = m_agent.GetEnemySensor())
        for (const SensorEntity& seen : enemies->SensorEntities())
            put(seen.Entity ? CarriedValue(frame, seen.Entity) : 0);
}

void PoisonCircleSensor::Update() {
    Clear();
    sim::Frame* frame = Frame();
    if (!frame) return;
    const EntityHandle entity = frame->Global()->PoisonCircleEntity;
    const PoisonCircle* circle = frame->TryGet<PoisonCircle>(entity);
    const Pose3D *centre = frame->TryGet<Pose3D>(entity), *own = frame->TryGet<Pose3D>(m_agent.OwnBody().Entity());
    if (!circle || !centre || !own) return;
    const Vec3 c = ToFloats(centre->Position), a = ToFloats(own->Position);
    const float radius = ToFloat(circle->CurrRadius);
    m_observations = {c.X / Normalized, c.Z / Normalized, radius / Normalized,
                      (radius - std::hypot(a.X - c.X, a.Y - c.Y, a.Z - c.Z)) / Normalized};
}

} // namespace training
