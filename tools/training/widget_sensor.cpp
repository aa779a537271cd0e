#include "tools/training/widget_sensor.h"

#include "sim/commands/env_widget.h"
#include "sim/match/common_ex_fruit.h"
#include "sim/match/env_info_system.h"
#include "sim/tables/interaction_config.h"
#include "tools/training/duv_agent.h"
#include "tools/training/training_utils.h"

namespace training {

using namespace sim;

static int SizeOf(EnvWidgetType type) {
    if (type != EnvWidgetType::Teleport && type != EnvWidgetType::Fruit)
        throw common::ArgumentOutOfRangeError("WidgetType");
    return type == EnvWidgetType::Teleport ? 2 : 3;
}

void WidgetSensor::Set(const WidgetSensorComponent& settings) {
    const size_t count = size_t(std::max(settings.m_SensorCount, 0)),
                 all = count * size_t(SizeOf(settings.m_WidgetType));
    if (count != m_widgets.size()) m_widgets.assign(count, {});
    if (all != m_observations.size()) m_observations.assign(all, 0);
    m_settings = settings;
}

static SensorWidget WidgetOf(sim::Frame& frame, const Body& body, EnvWidgetType type, const EnvEntity& seen) {
    SensorWidget widget;
    widget.Entity = seen.Entity;
    widget.Identifier = int32_t(seen.Extra.Raw); // the id is stored as the raw value
    widget.HasObstacle = seen.HasHit;
    widget.Ray = lockstep::ToFloat(seen.Ray);
    if (const Pose3D* pose = frame.TryGet<Pose3D>(seen.Entity))
        widget.Position = ToFloats(pose->Position);
    else if (const auto shown = seen.Entity ? body.ShownAt(seen.Entity) : std::nullopt)
        widget.Position = shown->Position;
    else if (!seen.Entity && type == EnvWidgetType::Teleport)
        widget.Position = ToFloats(InteractionConfig::GetTeleportData(widget.Identifier).Point);
    if (type == EnvWidgetType::Fruit) widget.Value = float(CommonEx::GetFruitPrice(frame, widget.Identifier));
    return widget;
}

int WidgetSensor::Fill() {
    sim::Frame* frame = Frame();
    if (!frame) return 0;
    Body& body = m_agent.OwnBody();
    m_found.clear();
    if (EnvInfoSystem::GetEnvRangeWidgets(*frame, body.Entity(), m_settings.m_WidgetType, m_settings.m_SensorRange,
                                          m_found, false)) {
        std::fill(m_widgets.begin(), m_widgets.end(), SensorWidget());
    } else {
        CommandEnvWidget question;
        question.Range = m_settings.m_SensorRange;
        question.EnvWidgetType = m_settings.m_WidgetType;
        body.Send(question);
    }
    int count = 0;
    for (size_t i = 0; i < m_widgets.size() && i < m_found.size(); ++i) {
        m_widgets[i] = WidgetOf(*frame, body, m_settings.m_WidgetType, m_found[i]);
        count += m_widgets[i].Valid();
    }
    return count;
}

int WidgetSensor::Write(learning::ObservationWriter& writer) {
    const size_t size = size_t(SizeOf(m_settings.m_WidgetType));
    for (size_t i = 0; i < m_widgets.size(); ++i) {
        float* to = &m_observations[i * size];
        to[0] = m_widgets[i].Position.X / TrainingUtils::Normalized;
        to[1] = m_widgets[i].Position.Z / TrainingUtils::Normalized;
        if (size > 2) to[2] = m_widgets[i].Value;
    }
    return BattleSensor::Write(writer);
}

} // namespace training
