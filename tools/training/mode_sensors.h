#pragma once
#include "tools/training/battle_sensor.h"

namespace training {

enum class ModeSensorType : int32_t { Versus };
ENUM_NAMES(ModeSensorType, Versus)

struct ModeSensorComponent {
    static constexpr int VersusSensorSize = 17;
    std::string m_SensorName = "ModeSensor";
    ModeSensorType m_ModeType{};
    RECORD(ModeSensorComponent, 0, m_SensorName, m_ModeType)
};

// Observes the versus mode: the nearest settlement area (x, z, nearness up to 1), whether picking is banned, distance
// and price of the three fruit generators, the value of the fruit that the agent carries, both teams' scores, and the
// value that each observed enemy carries.
class ModeSensor : public BattleSensor {
  public:
    ModeSensor(DUVAgent& agent, const ModeSensorComponent& settings);
    void Update() override;

  private:
    void UpdateVersusData(sim::Frame& frame, EntityHandle entity);
};

struct PoisonCircleSensorComponent {
    RECORD(PoisonCircleSensorComponent, 0)
};

// Observes the poison circle: its centre (x, z), its radius, and the agent's distance to its edge (negative: outside),
// in hundreds of units.
class PoisonCircleSensor : public BattleSensor {
  public:
    explicit PoisonCircleSensor(DUVAgent& agent) : BattleSensor(agent, "PoisonCircleSensor") {
        m_observations.assign(4, 0);
    }
    // The values of the last Write, in hundreds of units.
    Vec2 Position() const { return {m_written[0], m_written[1]}; }
    float Radius() const { return m_written[2]; }
    float Distance() const { return m_written[3]; }

    void Update() override;
    void Reset() override { Clear(); }
    int Write(learning::ObservationWriter& writer) override {
        std::copy(m_observations.begin(), m_observations.end(), m_written);
        return BattleSensor::Write(writer);
    }

  private:
    float m_written[4] = {};
};

} // namespace training
