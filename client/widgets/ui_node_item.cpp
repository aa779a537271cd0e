#include "client/widgets/ui_node_item.h"

#include "engine/reflect/register.h"

namespace client {

COMPONENT(UINodeItem, engine::Component, nodes, SetNode)

void UINodeItem::SetNode(int32_t index) {
    if (nodes.empty() || index == m_lastIndex) return;
    m_lastIndex = index;
    for (size_t i = 0; i < nodes.size(); ++i) {
        const bool isShown = int32_t(i) == index;
        if (nodes[i] && nodes[i]->IsActive() != isShown) nodes[i]->SetActive(isShown);
    }
}

} // namespace client
