#pragma once
#include <string>

#include "common/record.h"
#include "engine/scene/object.h"

namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace client {

struct CostNodeData {
    engine::Ref<engine::Object> node;
    engine::Ref<engine::Image> icon;
    engine::Ref<engine::Text> text;
    RECORD(CostNodeData, 0, node, icon, text)
};

// What something in the store costs: nothing, or an amount in one or two currencies.
class UICostItem : public engine::Component {
  public:
    CostNodeData cost1, cost2;
    engine::Ref<engine::Object> noCost;

    void Init(int32_t costId);
    void Init(const std::string& costId); // empty: 0; no number: nothing changes
    void Show() { UpdateState(true); }
    void Hide() { UpdateState(false); }
    void UpdateState(bool isShow);

  private:
    int32_t m_costId = -1;
};

} // namespace client
