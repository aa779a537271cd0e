#include "client/widgets/ui_timed_nodes.h"

#include "client/framework/engine_object_extend.h"
#include "client/widgets/duv_panel.h"
#include "client/widgets/widget_tools.h"
#include "engine/reflect/register.h"
#include "engine/scene/random.h"
#include "engine/scene/time.h"

namespace client {

COMPONENT(UIDelayShowNode, engine::Component, nodes, delayTime, delayTime2, HideNodes, ShowNodes)
COMPONENT(UIHideItem, engine::Component, showTime)

float UIDelayShowNode::TempTime() const {
    return delayTime > delayTime2 ? delayTime : engine::Random::Range(delayTime, delayTime2);
}
void UIDelayShowNode::Show(bool isShown) {
    for (const auto& node : nodes) SetShown(node, isShown);
}
void UIDelayShowNode::OnEnable() {
    m_delayTime = TempTime();
    Show(m_delayTime <= 0);
}
void UIDelayShowNode::OnFrame() {
    if (m_delayTime <= 0) return;
    m_delayTime -= engine::Time::Delta();
    if (m_delayTime <= 0) ShowNodes();
}

void UIHideItem::OnFrame() {
    if (m_showTime <= 0) return;
    m_showTime -= engine::Time::Delta();
    if (m_showTime <= 0) SetActiveAnim(Owner(), false);
}

} // namespace client
