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
    int32_t m_RaysPerDirection = 2; // on each side of the middle ray
    float m_MaxRayDegrees = 30;     // angle between the middle ray and the outermost ones
    float m_RayLength = 10;         // units
    float m_RayHeight = 0.1f;       // units above the character's position
    float m_RayForward = 0;         // units from the character to the start of the rays
    RayHitType m_RayHitType{};
    RECORD(RaycastSensorComponent, 0, m_SensorName, m_RaysPerDirection, m_MaxRayDegrees, m_RayLength, m_RayHeight,
           m_RayForward, m_RayHitType)
};

struct RaycastOutput {
    bool HasHit = false;
    float Distance = 0; // without a hit: the ray's length
    Vec3 Start, End;
};

// Observes obstacles by a fan of rays in the direction of movement, or of view while the character stands. The
// simulation casts them in every tick after one request. Two observations per ray: whether it hit, and the distance.
class RaycastSensor : public BattleSensor {
  public:
    RaycastSensor(DUVAgent& agent, const RaycastSensorComponent& settings);
    void Set(const RaycastSensorComponent& settings);
    std::span<const RaycastOutput> RayOutputs() const { return m_outputs; } // empty before the first result
    const sim::RaycastInput& RayInput() const { return m_input; }
    void Receive(int index, const sim::EventRaycastResult& result); // index: the sensor's position in the request

    void Update() override;
    void OnNewBattle() override { m_outputs.clear(); }
    int Write(learning::ObservationWriter& writer) override;
    void DumpRaycastOutputs() const; // logs the results

  private:
    RayHitType m_hitType{};
    sim::RaycastInput m_input;
    std::vector<RaycastOutput> m_outputs;
};

} // namespace training
