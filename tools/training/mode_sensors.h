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

// The state of the versus mode: the nearest settlement area (x, z, how near), whether picking is banned; distance and
// price of each of three generators; the fruit that the agent carries, its side's score and the other's; the fruit that
// each enemy in sight carries.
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

// The circle's centre and radius, and how far inside it the agent stands, in hundreds of units.
class PoisonCircleSensor : public BattleSensor {
  public:
    explicit PoisonCircleSensor(DUVAgent& agent) : BattleSensor(agent, "PoisonCircleSensor") {
        m_observations.assign(4, 0);
    }
    // As last written.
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
