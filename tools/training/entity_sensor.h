#pragma once
#include "sim/match/env_info_system.h"
#include "sim/model/env_info.h"
#include "tools/training/battle_sensor.h"
#include "tools/training/sensor_entity.h"

namespace training {

enum class EnvInfoType : int32_t { Simple, Normal, Full }; // 5, 10 or 15 observations per entity
ENUM_NAMES(EnvInfoType, Simple, Normal, Full)

struct EntitySensorComponent {
    std::string m_SensorName = "EntitySensor";
    int32_t m_ObservationStacks = 1;
    int32_t m_SensorRange = 10; // units
    sim::EnvEntityType m_EntityType{};
    EnvInfoType m_InfoType{};
    sim::StealthType m_StealthType{};
    sim::PeculiarType m_PeculiarType{};
    RECORD(EntitySensorComponent, 0, m_SensorName, m_ObservationStacks, m_SensorRange, m_EntityType, m_InfoType,
           m_StealthType, m_PeculiarType)
    int Count() const { return m_EntityType == sim::EnvEntityType::Enemy ? 4 : 2; }
};

// Observes the nearest enemies, teammates, NPCs or destructible objects. The simulation searches for them on request:
// if its result is missing or old, the sensor sends the request command and uses the old result until the new one
// arrives.
class EntitySensor : public BattleSensor {
  public:
    EntitySensor(DUVAgent& agent, const EntitySensorComponent& settings);
    void Set(const EntitySensorComponent& settings); // may change the number of observations
    const EntitySensorComponent& Settings() const { return m_settings; }

    std::span<const SensorEntity> SensorEntities() const { return m_entities; } // the last ones may be empty
    int Count() const { return m_count; }                                       // entities found by the last update

    void Update() override { m_count = Fill(); }
    void OnNewBattle() override {
        std::fill(m_entities.begin(), m_entities.end(), SensorEntity());
        m_count = 0;
    }
    int Write(learning::ObservationWriter& writer) override;

    // Log the state for debugging.
    void DumpSensorObservations() const;
    void DumpSensorEntities() const;

  protected:
    EntitySensor(DUVAgent& agent, std::string name, EnvInfoType info, int count);
    virtual int Fill();
    std::vector<SensorEntity> m_entities;

  private:
    void Resize(EnvInfoType info, int count);
    EntitySensorComponent m_settings;
    std::vector<sim::EnvEntity> m_found;
    int m_count = 0;
};

struct SelfSensorComponent {
    std::string m_SensorName = "SelfSensor";
    int32_t m_ObservationStacks = 1;
    EnvInfoType m_InfoType = EnvInfoType::Full;
    RECORD(SelfSensorComponent, 0, m_SensorName, m_ObservationStacks, m_InfoType)
};

// Observes the agent's own character.
class SelfSensor : public EntitySensor {
  public:
    SelfSensor(DUVAgent& agent, const SelfSensorComponent& settings)
        : EntitySensor(agent, settings.m_SensorName, settings.m_InfoType, 1) {}
    void DumpSensorSelf() const;

  protected:
    int Fill() override;
};

} // namespace training
