#pragma once
#include <limits>

#include "sim/model/prop.h"
#include "tools/training/battle_sensor.h"

namespace training {

struct PropSensorComponent {
    int32_t m_Count = 5;  // 1 to 8
    int32_t m_Range = 10; // units, 1 to 255
    RECORD(PropSensorComponent, 0, m_Count, m_Range)
};

// Observes the nearest places with props, including boxes: x, z, seconds until the box is open, and the unobstructed
// part of the way there (0 to 1).
class PropSensor : public BattleSensor {
  public:
    static constexpr int MaxCapacity = 4, MaxCount = 8, MaxRange = 255;
    struct PropData {
        int32_t NodeId = 0;      // 0: none
        int32_t Observation = 0; // id of the best weapon there, else of the first prop
        float Distance = std::numeric_limits<float>::max();
        float OpenTime = 0;                   // seconds
        std::vector<sim::PropInst> PropInsts; // the best weapon, then all props but weapons
    };

    PropSensor(DUVAgent& agent, const PropSensorComponent& settings);
    void Update() override;
    void Reset() override { Clear(); }
    void OnNewBattle() override {
        std::fill(m_props.begin(), m_props.end(), PropData());
        m_pickIndex = -1;
    }

    bool CanPickNearestProp(); // also selects it for GetPickPropData
    const PropData* GetPickPropData() const { return m_pickIndex >= 0 ? &m_props[size_t(m_pickIndex)] : nullptr; }
    std::span<const PropData> Props() const { return m_props; }
    void DumpPickPropData() const; // logs the selected prop

  private:
    void Fill(sim::Frame& frame, int nodeId, sim::FixedNum ray, sim::FixedVector2 own, size_t index);
    int m_range;
    std::vector<PropData> m_props;
    std::vector<int32_t> m_nodes;
    std::vector<sim::FixedNum> m_rays;
    int m_pickIndex = -1;
};

} // namespace training
