#pragma once
#include <vector>

#include "engine/scene/object.h"

namespace client {

// Shows at most one of its objects, for example by level or state.
class UINodeItem : public engine::Component {
  public:
    std::vector<engine::Ref<engine::Object>> nodes;
    const std::vector<engine::Ref<engine::Object>>& Nodes() const { return nodes; }
    void SetNode(int32_t index); // out of range: none

  private:
    int32_t m_lastIndex = -1;
};

} // namespace client
