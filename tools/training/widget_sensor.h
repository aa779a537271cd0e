#pragma once
#include "sim/model/env_info.h"
#include "tools/training/battle_sensor.h"

namespace training {

struct WidgetSensorComponent {
    std::string m_SensorName = "WidgetSensor";
    int32_t m_ObservationStacks = 1;
    int32_t m_SensorRange = 255; // units
    int32_t m_SensorCount = 2;
    sim::EnvWidgetType m_WidgetType = sim::EnvWidgetType::Fruit;
    RECORD(WidgetSensorComponent, 0, m_SensorName, m_ObservationStacks, m_SensorRange, m_SensorCount, m_WidgetType)
};

struct SensorWidget {
    EntityHandle Entity;    // empty for a teleporter
    int32_t Identifier = 0; // id of the fruit or teleporter
    bool HasObstacle = false;
    float Value = 0; // current price of a fruit
    float Ray = 0;
    Vec3 Position;
    bool Valid() const { return Entity || Identifier != 0; }
};

// Observes the nearest teleporters (x, z) or fruit (x, z, price).
class WidgetSensor : public BattleSensor {
  public:
    WidgetSensor(DUVAgent& agent, const WidgetSensorComponent& settings) : BattleSensor(agent, settings.m_SensorName) {
        Set(settings);
    }
    void Set(const WidgetSensorComponent& settings);
    std::span<const SensorWidget> SensorWidgets() const { return m_widgets; }
    int Count() const { return m_count; }
    void Update() override { m_count = Fill(); }
    void OnNewBattle() override {
        std::fill(m_widgets.begin(), m_widgets.end(), SensorWidget());
        m_count = 0;
    }
    int Write(learning::ObservationWriter& writer) override;
    void DumpSensorWidgets() const; // logs the observed widgets

  private:
    int Fill();
    WidgetSensorComponent m_settings;
    std::vector<SensorWidget> m_widgets;
    std::vector<sim::EnvEntity> m_found;
    int m_count = 0;
};

} // namespace training
