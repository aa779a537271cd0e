#pragma once
#include <vector>

#include "engine/scene/object.h"

namespace client {

// Shows one of its nodes: pictures by level or by state.
class UINodeItem : public engine::Component {
  public:
    std::vector<engine::Ref<engine::Object>> nodes;
    const std::vector<engine::Ref<engine::Object>>& Nodes() const { return nodes; }
    void SetNode(int32_t index); // outside the list: none

  private:
    int32_t m_lastIndex = -1;
};

} // namespace client
