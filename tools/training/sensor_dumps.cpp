#include "common/log.h"
#include "tools/training/duv_agent.h"

// Log output of the sensors, one line each.
namespace training {

using common::Format;

static std::string ToText(Vec3 v) { return Format("({0}, {1}, {2})", v.X, v.Y, v.Z); }

std::string BattleSensor::LogMark(std::string_view what) const {
    return Format("[AITraining][Entity_{0}] {1}: ", m_agent.OwnBody().Entity().Index, what);
}

void EntitySensor::DumpSensorObservations() const {
    std::string line = "[AITraining]" + m_name + " Observations: ";
    const size_t size = m_observations.size() / m_entities.size();
    for (size_t i = 0; i < m_entities.size(); ++i) {
        line += Format("{{[Entity_{0}]", i);
        for (size_t k = 0; k < size; ++k) line += Format("[{0}]", m_observations[i * size + k]);
        line += "}";
    }
    common::SimLog::Info(line);
}

// Position, health and armour, direction of view, velocity.
static std::string BodyOf(const SensorEntity& e) {
    return Format("({0})({1}, {2})({3})({4})", ToText(e.Position), e.Health, e.Armor, ToText(e.Forward),
                  ToText(e.Velocity));
}
void EntitySensor::DumpSensorEntities() const {
    std::string line = LogMark(m_name);
    for (const SensorEntity& e : m_entities)
        line += BodyOf(e) + Format("({0})({1})", e.Ray, int(e.PrimaryWeapon.AttackRange));
    common::SimLog::Info(line);
}
void SelfSensor::DumpSensorSelf() const {
    const SensorEntity& e = m_entities[0];
    common::SimLog::Info(LogMark(m_name) + BodyOf(e) +
                         Format("({0})({1})({2})({3})(0)({4})", int(e.PrimaryWeapon.AttackRange),
                                int(e.PrimaryWeapon.BulletCount), e.PrimaryWeapon.WeaponId, e.SecondaryWeapon.WeaponId,
                                e.TacProp)); // the constant 0 is unused
}

void WidgetSensor::DumpSensorWidgets() const {
    std::string line = LogMark(m_name);
    for (const SensorWidget& widget : m_widgets) line += Format("({0})({1})", ToText(widget.Position), widget.Value);
    common::SimLog::Info(line);
}

void RaycastSensor::DumpRaycastOutputs() const {
    if (m_outputs.empty()) return;
    std::string line = LogMark("RaycastOutputs");
    for (size_t i = 0; i < m_outputs.size(); ++i)
        line += Format("[{0}]{1}({2}) ", i, m_outputs[i].HasHit ? "Hit" : "Miss", m_outputs[i].Distance);
    common::SimLog::Info(line);
}

void PropSensor::DumpPickPropData() const {
    PropData prop;
    prop.Distance = 0;
    if (const PropData* chosen = GetPickPropData()) prop = *chosen;
    std::string line = "[AITraining]" + m_name + " PickPropData: " +
                       Format("[NodeId:{0}][Distance:{1}][OpenTime:{2}][Observation:{3}]", prop.NodeId, prop.Distance,
                              prop.OpenTime, prop.Observation);
    for (size_t i = 0; i < prop.PropInsts.size(); ++i)
        line += Format("[PropInst_{0}:{1}]", i, prop.PropInsts[i].PropId);
    common::SimLog::Info(line);
}

} // namespace training
