#include "tools/training/duv_agent.h"

#include <cmath>

#include "common/log.h"
#include "learning/behaviour.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/actors/prop_node_utils.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/poison_circle_ex.h"
#include "sim/match/squad_utils.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/events.h"
#include "sim/model/movable.h"
#include "tools/training/battle_actuator.h"
#include "tools/training/env_scene_controller.h"

namespace training {

using namespace sim;
using lockstep::ToFloat;

DUVAgent::DUVAgent(learning::Behaviour& behaviour, Body& body, AgentSettings settings, EnvSceneController* scene)
    : Agent(behaviour), Scene(scene), m_body(body), m_settings(std::move(settings)) {
    MaxStep = m_settings.MaxStep;
}
DUVAgent::~DUVAgent() {
    if (Scene) Scene->UnregisterAgent(*this, m_teamId);
}

std::vector<std::unique_ptr<learning::Sensor>> DUVAgent::CreateSensors() {
    std::vector<std::unique_ptr<learning::Sensor>> all;
    auto add = [&]<class T>(std::unique_ptr<T> sensor, int stacks) {
        AddSensor(*sensor); // by its own type, not as a StackingSensor
        if constexpr (std::is_same_v<T, RaycastSensor>) m_raySensors.push_back(sensor.get());
        if (stacks <= 1)
            all.push_back(std::move(sensor));
        else
            all.push_back(std::make_unique<learning::StackingSensor>(std::move(sensor), stacks));
    };
    struct Maker {
        DUVAgent& Agent;
        decltype(add)& Add;
        void operator()(const SelfSensorComponent& s) {
            Add(std::make_unique<SelfSensor>(Agent, s), s.m_ObservationStacks);
        }
        void operator()(const EntitySensorComponent& s) {
            Add(std::make_unique<EntitySensor>(Agent, s), s.m_ObservationStacks);
        }
        void operator()(const WidgetSensorComponent& s) {
            Add(std::make_unique<WidgetSensor>(Agent, s), s.m_ObservationStacks);
        }
        void operator()(const RaycastSensorComponent& s) { Add(std::make_unique<RaycastSensor>(Agent, s), 1); }
        void operator()(const PropSensorComponent& s) { Add(std::make_unique<PropSensor>(Agent, s), 1); }
        void operator()(const PoisonCircleSensorComponent&) { Add(std::make_unique<PoisonCircleSensor>(Agent), 1); }
        void operator()(const ModeSensorComponent& s) { Add(std::make_unique<ModeSensor>(Agent, s), 1); }
    };
    for (const SensorComponent& each : m_settings.Sensors) std::visit(Maker{*this, add}, each);
    m_selfSensor = GetSensor<EntitySensor>(m_settings.m_SelfSensorName);
    m_enemySensor = GetSensor<EntitySensor>(m_settings.m_EnemySensorName);
    return all;
}

std::vector<std::unique_ptr<learning::Actuator>> DUVAgent::CreateActuators() {
    std::vector<std::unique_ptr<learning::Actuator>> all;
    auto actuator = std::make_unique<BattleActuator>(*this, m_settings.Actuator);
    m_actuator = actuator.get();
    all.push_back(std::move(actuator));
    return all;
}

void DUVAgent::OnEpisodeBegin() {
    const sim::Frame* frame = m_body.Frame();
    m_killCount = m_pickCount = 0;
    m_isRebirth = -1;
    m_frameDecision = frame ? frame->Number() : 0;
    common::SimLog::Info("[AITraining][Entity_{0}] OnEpisodeBegin", m_body.Entity().Index);
}

void DUVAgent::OnNewBattle() {
    for (auto& [name, sensor] : m_lookupSensors) sensor->OnNewBattle();
    m_actuator->OnNewBattle();
    AttackTarget = {};
    m_timeSinceDecision = 0;
    m_isAimRewarded = false;
}

void DUVAgent::OnTrainReset() {
    common::SimLog::Info("OnTrainReset");
    EpisodeInterrupted();
}

void DUVAgent::UpdateTeam() {
    sim::Frame* frame = m_body.Frame();
    if (!Scene || !frame) return;
    if (m_teamId > 0) Scene->UnregisterAgent(*this, m_teamId);
    m_teamId = SquadUtils::Flag(*frame, m_body.Entity());
    if (m_teamId > 0) Scene->RegisterAgent(*frame, *this, m_teamId);
}

bool DUVAgent::CheckEntityValid() const {
    const sim::Frame* frame = m_body.Frame();
    const CombatFsm* fsm = frame ? frame->TryGet<CombatFsm>(m_body.Entity()) : nullptr;
    return !fsm || fsm->State != CombatState::Death;
}

void DUVAgent::Step() {
    sim::Frame* frame = m_body.Frame();
    constexpr float SmallestCircle = 5.01f;
    if (frame && ToFloat(PoisonCircleEx::GetPoisonCircleRadius(*frame)) <= SmallestCircle) return m_body.Restart();
    CountStep();
    if (!CheckEntityValid()) {
        if (m_settings.agentMode == AgentMode::Attack) {
            if (m_isRebirth == 0) EndEpisode();
            if (m_isRebirth >= 1) --m_isRebirth;
        }
        return AddReward(IdleReward);
    }
    if (m_settings.agentMode == AgentMode::Attack) CalcAimOrAttackReward();
    if (m_settings.agentMode == AgentMode::GetProp && frame) {
        RemoveEmptyBox(*frame);
        GenerateProp(*frame);
        AddReward(IdleReward / 10);
    } else {
        AddReward(IdleReward);
    }
    MakeDecision();
}

void DUVAgent::MakeDecision() {
    if (!OwnBehaviour().HasTrainer() || m_settings.EnableDecisionsInterval) {
        if (m_timeSinceDecision >= m_settings.DecisionsInterval) {
            m_timeSinceDecision -= m_settings.DecisionsInterval;
            RequestDecision();
        } else {
            m_timeSinceDecision += m_body.StepSeconds();
        }
        return;
    }
    const sim::Frame* frame = m_body.Frame();
    if (!frame || m_frameDecision >= frame->Number()) return;
    RequestDecision();
    m_frameDecision = frame->Number();
}

// The simulation keeps the request for the whole battle, but ignores it before the battle has started.
void DUVAgent::AskForRays() {
    if (m_hasAskedForRays || !m_body.HasCharacter() || !FrameExtensions::InGaming(*m_body.Frame())) return;
    CommandRaycast question;
    for (const RaycastSensor* sensor : m_raySensors) question.RaycastInputList.push_back(sensor->RayInput());
    m_hasAskedForRays = m_body.Send(question);
}

const std::vector<int> DUVAgent::HandledEvents = {
    EventRaycastResult::ID,        EventBulletEvent::ID, EventConsumeBullet::ID, EventCauseHarm::ID,
    EventAvatarPropertyChange::ID, EventAvatarKill::ID,  EventOnBoxOpen::ID,     EventSelectProp::ID,
    EventPropChange::ID,           EventAddFruit::ID,    EventSettleFruits::ID};

void DUVAgent::OnEvent(const SimEventBase& event) {
    if (!m_body.Frame() || !IsEnabled()) return;
    const EntityHandle self = m_body.Entity();
    switch (event.Id) {
    case EventRaycastResult::ID: {
        const auto& e = static_cast<const EventRaycastResult&>(event);
        if (e.Entity != self) return;
        for (size_t i = 0; i < m_raySensors.size(); ++i) m_raySensors[i]->Receive(int(i), e);
        return;
    }
    case EventBulletEvent::ID: {
        const auto& e = static_cast<const EventBulletEvent&>(event);
        if (e.Initiator == self && e.IsAdd && !m_isAimRewarded) RewardAim(e);
        return;
    }
    case EventConsumeBullet::ID:
        if (static_cast<const EventConsumeBullet&>(event).Entity == self) m_isAimRewarded = false;
        return;
    case EventCauseHarm::ID: {
        const HarmInfo& harm = static_cast<const EventCauseHarm&>(event).HarmInfo;
        if (harm.SourceEntity == self) AddReward(float(harm.Val) * 0.001f);
        return;
    }
    case EventAvatarPropertyChange::ID: {
        const auto& e = static_cast<const EventAvatarPropertyChange&>(event);
        if (e.Target == self) AddReward(float(e.Val) * m_settings.HealthReward);
        return;
    }
    case EventAvatarKill::ID: {
        const auto& e = static_cast<const EventAvatarKill&>(event);
        return OnAvatarKill(e.Victim, e.Killer);
    }
    case EventOnBoxOpen::ID:
        return OnPropBoxOpen(static_cast<const EventOnBoxOpen&>(event).InstId);
    case EventSelectProp::ID:
        if (static_cast<const EventSelectProp&>(event).Entity != self) return;
        if (m_settings.agentMode != AgentMode::GetProp) return AddReward(1);
        AddReward(2 * float(++m_pickCount));
        if (m_pickCount >= 5) EndEpisode();
        return;
    case EventPropChange::ID:
        if (static_cast<const EventPropChange&>(event).Entity == self && m_settings.agentMode != AgentMode::GetProp)
            AddReward(1);
        return;
    case EventAddFruit::ID:
        // The event is also raised, without result, when the backpack is full.
        if (const auto& e = static_cast<const EventAddFruit&>(event); e.Entity == self && e.result)
            AddReward(m_settings.m_AddFruitReward);
        return;
    case EventSettleFruits::ID:
        if (const auto& e = static_cast<const EventSettleFruits&>(event); e.Entity == self) OnSettleFruits(e.Score);
        return;
    }
}

void DUVAgent::OnAvatarKill(EntityHandle victim, EntityHandle killer) {
    const EntityHandle self = m_body.Entity();
    if (killer == self)
        AddReward(m_settings.m_KillEnemyReward * float(++m_killCount));
    else if (victim == self)
        AddReward(-m_settings.m_KillEnemyReward);
    if (victim == self && m_settings.agentMode == AgentMode::Attack) m_isRebirth = RebirthFrame;
}

void DUVAgent::OnSettleFruits(int score) {
    AddReward(m_settings.m_SettleFruitsReward * float(score));
    m_teamId = SquadUtils::Flag(*m_body.Frame(), m_body.Entity());
    if (Scene && m_teamId > 0) Scene->UpdateTeamScore(m_teamId, score);
}

// The event doesn't say who opened the box: every agent within reach is rewarded.
void DUVAgent::OnPropBoxOpen(int instId) {
    sim::Frame& frame = *m_body.Frame();
    const PropBox* box = FrameExtensions::GetPropBox(frame, instId);
    const Pose3D* pose = frame.TryGet<Pose3D>(m_body.Entity());
    if (!box || !pose) return;
    const FixedNum reach = PropNodeUtils::PickReach(frame, m_body.Entity());
    if ((box->Vector2 - pose->Position.XZ()).SqrLength() <= reach * reach) AddReward(2 + float(std::max(box->Id, 0)));
}

// On target: the direction of the shot deviates little from that to the target.
void DUVAgent::RewardAim(const EventBulletEvent& event) {
    const sim::Frame& frame = *m_body.Frame();
    const Pose3D *target = frame.TryGet<Pose3D>(AttackTarget.Entity), *own = frame.TryGet<Pose3D>(event.Initiator);
    constexpr FixedNum Near = FixedNum::FromRaw(654); // about 0.01
    bool isOnTarget = false;
    if (target && own) {
        const FixedVector2 offset = target->Position.XZ() - own->Position.XZ();
        isOnTarget = offset.Length() - Dot(offset, event.Bullet.WeaponDirection) <= Near;
    }
    AddReward(isOnTarget ? m_settings.m_AimSuccessReward : -0.1f);
    m_isAimRewarded = true;
}

void DUVAgent::CalcAimOrAttackReward() {
    const sim::Frame* frame = m_body.Frame();
    const CombatFsm* fsm = frame ? frame->TryGet<CombatFsm>(m_body.Entity()) : nullptr;
    if (fsm && (fsm->State == CombatState::Attack || fsm->State == CombatState::Aim))
        CalcAimEnemyReward(fsm->State == CombatState::Attack);
}

void DUVAgent::CalcAimEnemyReward(bool isAttack) {
    if (!m_selfSensor || !m_enemySensor) return;
    const SensorEntity& self = m_selfSensor->SensorEntities()[0];
    const bool isSingle = self.PrimaryWeapon.OptType == WeaponOptType::Single;
    for (const SensorEntity& enemy : m_enemySensor->SensorEntities()) {
        if (!enemy.Entity || (enemy.Ray < 0.95f && (!isSingle || isAttack))) continue;
        const Vec3 &p = self.Position, &q = enemy.Position, &f = self.Forward;
        const Vec3 d{q.X - p.X, q.Y - p.Y, q.Z - p.Z};
        if (std::hypot(d.X, d.Y, d.Z) - (f.X * d.X + f.Y * d.Y + f.Z * d.Z) < 0.1f) AddReward(0.1f);
    }
}

float DUVAgent::CalcMoveSpeedReward() const {
    const sim::Frame* frame = m_body.Frame();
    const Movable* movable = frame ? frame->TryGet<Movable>(m_body.Entity()) : nullptr;
    return movable && ToFloat(movable->Velocity.Length()) > 1 ? -0.001f : 0;
}
float DUVAgent::CalcPoisonCircleReward() const {
    const auto* sensor = GetSensor<PoisonCircleSensor>("PoisonCircleSensor");
    if (!sensor) return 0;
    return sensor->Distance() > 5 ? 1 : sensor->Distance() > 0 ? -0.5f : -1;
}
float DUVAgent::CalcMoveSensorReward() {
    const auto* sensor = GetSensor<RaycastSensor>(m_settings.m_MoveSensorName);
    float sum = 0;
    if (!sensor) return sum;
    for (const RaycastOutput& output : sensor->RayOutputs()) {
        if (output.HasHit && output.Distance < 0.5f) {
            AddReward(-2);
            EndEpisode();
            sum = -2;
        } else {
            sum += 1 / float(sensor->RayOutputs().size());
        }
    }
    return sum;
}

void DUVAgent::ResetAgentData() {
    if (!m_body.HasCharacter()) return;
    sim::Frame& frame = *m_body.Frame();
    switch (m_settings.agentMode) {
    case AgentMode::GetProp:
        m_pickCount = 0;
        return;
    case AgentMode::Attack:
        m_isRebirth = -1;
        return;
    case AgentMode::Versus:
        for (int slot : {1, 2}) WeaponUtils::RemoveWeapon(frame, m_body.Entity(), slot, false);
        return;
    default:
        KnapsackUtils::Clear(frame, m_body.Entity());
    }
}

} // namespace training
