#pragma once
#include "sim/commands/raycast.h"
#include "tools/training/battle_sensor.h"
#include "tools/training/training_utils.h"

namespace sim {
class EventRaycastResult;
}
namespace training {

struct RaycastSensorComponent {
    std::string m_SensorName = "RaycastSensor";
    int32_t m_RaysPerDirection = 2; // on each side of the one ahead
    float m_MaxRayDegrees = 30;     // of the outermost ones
    float m_RayLength = 10;
    float m_RayHeight = 0.1f;
    float m_RayForward = 0;
    RayHitType m_RayHitType{};
    RECORD(RaycastSensorComponent, 0, m_SensorName, m_RaysPerDirection, m_MaxRayDegrees, m_RayLength, m_RayHeight,
           m_RayForward, m_RayHitType)
};

struct RaycastOutput {
    bool HasHit = false;
    float Distance = 0; // a miss: the whole ray
    Vec3 Start, End;
};

// A fan of rays ahead, which goes with the character's way, or its facing while it stands. The simulation casts it in
// every tick once it was asked to; for each ray the sensor writes whether it hit, and how far away.
class RaycastSensor : public BattleSensor {
  public:
    RaycastSensor(DUVAgent& agent, const RaycastSensorComponent& settings);
    void Set(const RaycastSensorComponent& settings);
    std::span<const RaycastOutput> RayOutputs() const { return m_outputs; } // none before the first answer
    const sim::RaycastInput& RayInput() const { return m_input; }
    void Receive(int index, const sim::EventRaycastResult& result); // index: the sensor's place in the question

    void Update() override;
    void Forget() override { m_outputs.clear(); }
    int Write(learning::ObservationWriter& writer) override;
    void DumpRaycastOutputs() const; // into the log

  private:
    RayHitType m_hitType{};
    sim::RaycastInput m_input;
    std::vector<RaycastOutput> m_outputs;
};

} // namespace training
