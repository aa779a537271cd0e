#include "client/hud/ui_var_widgets.h"

#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/framework/engine_object_extend.h"
#include "client/widgets/marks.h"
#include "engine/reflect/register.h"
#include "engine/ui/image.h"
#include "sim/graphs/param_utils.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"

namespace client {

COMPONENT(EntityWidget, SimViewCallbacks)
COMPONENT(UIVarNode, EntityWidget, keyName, node, nodes, SetNode)
COMPONENT(UIVarImg, EntityWidget, maxVal, keyName, node, fillImg, colorKeyName, colorList, SetColor)
COMPONENT(UIPoisonView, EntityWidget, nodes)

void EntityWidget::OnUpdateView(sim::Frame& frame) { Refresh(frame.Exists(_entityRef) ? &frame : nullptr); }

bool NodeVariable::Find(const std::string& name) {
    if (Key < 1 && !name.empty()) Key = sim::SdGraphConfig::GetVarKey(name);
    return Key > 0;
}
int32_t NodeVariable::Read(sim::Frame& frame, lockstep::EntityHandle entity) const {
    return int32_t(sim::ParamUtils::GetNodeValue(frame, entity, Key).Raw >> 16); // rounded down
}

void UIVarNode::OnEnable() {
    SimViewCallbacks::OnEnable();
    SetShown(node, false);
}
void UIVarNode::Refresh(sim::Frame* frame) {
    const bool isKnown = frame && m_key.Find(keyName);
    SetShown(node, isKnown);
    SetNode(isKnown ? m_key.Read(*frame, _entityRef) : 0);
}
void UIVarNode::SetNode(int32_t index) {
    if (nodes.empty() || index == m_lastIndex) return;
    m_lastIndex = index;
    for (size_t i = 0; i < nodes.size(); ++i) SetShown(nodes[i], int32_t(i) == index);
}

void UIVarImg::OnEnable() {
    SimViewCallbacks::OnEnable();
    SetShown(node, false);
    m_preVal = m_index = -1;
}
void UIVarImg::Refresh(sim::Frame* frame) {
    const int32_t value = frame && m_key.Find(keyName) ? m_key.Read(*frame, _entityRef) : 0;
    SetShown(node, value >= 1);
    if (value < 1) return;
    if (value != m_preVal) {
        m_preVal = value;
        fillImg->fillAmount = float(value) / float(maxVal);
    }
    SetColor(m_colorKey.Find(colorKeyName) ? m_colorKey.Read(*frame, _entityRef) : 0);
}
void UIVarImg::SetColor(int32_t index) {
    if (index == m_index || index < 0 || index >= int32_t(colorList.size())) return;
    m_index = index;
    fillImg->color = colorList[size_t(index)];
}

void UIPoisonView::Refresh(sim::Frame* frame) {
    const RoomData* data = frame ? RoomData::GetData(_entityRef) : nullptr;
    const lockstep::EntityHandle at = frame ? frame->Global()->PoisonCircleEntity : lockstep::EntityHandle();
    const auto* circle = data ? frame->TryGet<sim::PoisonCircle>(at) : nullptr;
    const auto* pose = circle ? frame->TryGet<lockstep::Pose3D>(at) : nullptr;
    const bool isOutside = pose && Distance(data->Point.XZ(), pose->Position.XZ()) > circle->CurrRadius;
    for (const UIPoisonViewData& each : nodes) SetShown(each.node, pose && each.inPoison == isOutside);
}

void EntityWidgets::Collect(const Object& panel) {
    m_widgets.clear();
    for (EntityWidget* widget : panel.AllBelow<EntityWidget>(engine::Which::All)) m_widgets.push_back(widget);
}
void EntityWidgets::SetE(lockstep::EntityHandle entity) {
    for (const auto& widget : m_widgets)
        if (widget) widget->SetE(entity);
}

} // namespace client
