#include "tools/training/entity_sensor.h"

#include "sim/commands/env_entity.h"
#include "tools/training/duv_agent.h"
#include "tools/training/training_utils.h"

namespace training {

static int SizeOf(EnvInfoType info) {
    if (info < EnvInfoType::Simple || info > EnvInfoType::Full) throw common::ArgumentOutOfRangeError("InfoType");
    return 5 * (int(info) + 1);
}

sim::Frame* BattleSensor::Frame() const {
    const Body& body = m_agent.OwnBody();
    return body.HasCharacter() ? body.Frame() : nullptr;
}

EntitySensor::EntitySensor(DUVAgent& agent, const EntitySensorComponent& settings)
    : BattleSensor(agent, settings.m_SensorName) {
    Set(settings);
}
EntitySensor::EntitySensor(DUVAgent& agent, std::string name, EnvInfoType info, int count)
    : BattleSensor(agent, std::move(name)) {
    Resize(info, count);
}
void EntitySensor::Set(const EntitySensorComponent& settings) {
    Resize(settings.m_InfoType, settings.Count());
    m_settings = settings;
}
void EntitySensor::Resize(EnvInfoType info, int count) {
    const size_t all = size_t(SizeOf(info) * count);
    if (size_t(count) != m_entities.size()) m_entities.assign(size_t(count), {});
    if (all != m_observations.size()) m_observations.assign(all, 0);
}

int EntitySensor::Fill() {
    sim::Frame* frame = Frame();
    if (!frame) return 0;
    Body& body = m_agent.OwnBody();
    m_found.clear();
    const bool isFresh = sim::EnvInfoSystem::GetEnvRangeEntities(
        *frame, body.Entity(), m_settings.m_EntityType, m_settings.m_SensorRange, m_found, false,
        m_settings.m_StealthType, m_settings.m_PeculiarType, true);
    if (isFresh) {
        std::fill(m_entities.begin(), m_entities.end(), SensorEntity());
    } else {
        sim::CommandEnvEntity question;
        question.Range = m_settings.m_SensorRange;
        question.StealthType = m_settings.m_StealthType;
        question.PeculiarType = m_settings.m_PeculiarType;
        body.Send(question);
    }
    int count = 0;
    for (size_t i = 0; i < m_entities.size() && i < m_found.size(); ++i) {
        TrainingUtils::UpdateSensorEntity(*frame, body, m_found[i], false, m_entities[i]);
        count += bool(m_entities[i].Entity);
    }
    return count;
}

int EntitySensor::Write(learning::ObservationWriter& writer) {
    const int size = Size() / int(m_entities.size());
    for (size_t i = 0; i < m_entities.size(); ++i) m_entities[i].Serialize(int(i), size, m_observations);
    return BattleSensor::Write(writer);
}

int SelfSensor::Fill() {
    sim::Frame* frame = Frame();
    if (!frame) return 0;
    sim::EnvEntity self;
    self.Entity = m_agent.OwnBody().Entity();
    TrainingUtils::UpdateSensorEntity(*frame, m_agent.OwnBody(), self, true, m_entities[0]);
    return 1;
}

} // namespace training
