#include "tools/training/prop_sensor.h"

#include "sim/commands/env_prop.h"
#include "sim/match/common_ex_props.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/tables/prop_box_config.h"
#include "sim/tables/prop_config.h"
#include "tools/training/duv_agent.h"
#include "tools/training/training_utils.h"

namespace training {

using namespace sim;
using lockstep::ToFloat;

PropSensor::PropSensor(DUVAgent& agent, const PropSensorComponent& settings)
    : BattleSensor(agent, "PropSensor"),
      m_range(std::clamp(settings.m_Range, 1, MaxRange)),
      m_props(size_t(std::clamp(settings.m_Count, 1, MaxCount))) {
    m_observations.assign(m_props.size() * MaxCapacity, 0);
}

void PropSensor::Update() {
    Clear();
    sim::Frame* frame = Frame();
    const EntityHandle self = m_agent.OwnBody().Entity();
    const Pose3D* pose = frame ? frame->TryGet<Pose3D>(self) : nullptr;
    if (!pose) return;
    m_nodes.clear();
    m_rays.clear();
    if (!CommonEx::GetRangeProps(*frame, self, self, m_range, m_nodes, &m_rays, nullptr, PropBoxState::All,
                                 ECollectPropType::All, false, false)) {
        CommandEnvProp question;
        question.Range = m_range;
        question.PropBoxState = PropBoxState::All;
        question.ECollectPropType = ECollectPropType::All;
        m_agent.OwnBody().Send(question);
    }
    for (size_t i = 0; i < m_props.size() && i < m_nodes.size(); ++i)
        Fill(*frame, m_nodes[i], m_rays[i], pose->Position.XZ(), i);
    for (size_t i = m_nodes.size(); i < m_props.size(); ++i) m_props[i] = {};
}

static float SecondsToOpen(sim::Frame& frame, const PropNode& node) {
    const PropBox* box = node.PropBoxInstId >= 1 ? FrameExtensions::GetPropBox(frame, node.PropBoxInstId) : nullptr;
    if (!box) return 0;
    int32_t ticks = PropBoxConfig::GetPropBoxData(box->Id).OpenTime;
    if (box->StartOpenTime > 0) ticks += box->StartOpenTime - frame.Number();
    return std::max(ToFloat(frame.DeltaTime()) * float(ticks), 0.0f);
}

void PropSensor::Fill(sim::Frame& frame, int nodeId, FixedNum ray, FixedVector2 own, size_t index) {
    const PropNode* node = FrameExtensions::GetPropNode(frame, nodeId);
    if (!node) return;
    PropData& seen = m_props[index];
    seen.NodeId = nodeId;
    seen.OpenTime = SecondsToOpen(frame, *node);
    seen.Distance = ToFloat(lockstep::Distance(node->Vector2, own));
    seen.PropInsts.clear();
    PropInst weapon; // of the highest level
    int32_t first = 0;
    for (const PropInst& prop : FrameExtensions::GetAllPropInst(frame, *node)) {
        if (PropConfig::GetPropDataById(prop.PropId).PropType != PropType::Weapon)
            seen.PropInsts.push_back(prop);
        else if (prop.PropId % 10 > weapon.PropId % 10)
            weapon = prop;
        if (first == 0) first = prop.PropId;
    }
    if (weapon.PropId != 0) seen.PropInsts.insert(seen.PropInsts.begin(), weapon);
    seen.Observation = weapon.PropId != 0 ? weapon.PropId : first;

    float* to = &m_observations[index * MaxCapacity];
    to[0] = ToFloat(node->Vector2.X) / TrainingUtils::Normalized;
    to[1] = ToFloat(node->Vector2.Y) / TrainingUtils::Normalized;
    to[2] = seen.OpenTime;
    to[3] = ToFloat(ray);
}

bool PropSensor::CanPickNearestProp() {
    const float reach = ToFloat(PropConfig::GetCommonPropDistance());
    const auto found = std::find_if(m_props.begin(), m_props.end(), [&](const PropData& prop) {
        return prop.NodeId >= 1 && prop.Distance < reach && prop.OpenTime <= 0;
    });
    m_pickIndex = found == m_props.end() ? -1 : int(found - m_props.begin());
    return m_pickIndex >= 0;
}

} // namespace training
