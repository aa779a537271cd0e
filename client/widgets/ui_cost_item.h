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

// The price of a store item: free, or an amount in one or two currencies.
class UICostItem : public engine::Component {
  public:
    CostNodeData cost1, cost2;
    engine::Ref<engine::Object> noCost;

    void Init(int32_t costId);
    void Init(const std::string& costId); // empty: id 0; not a number: ignored
    void Show() { UpdateState(true); }
    void Hide() { UpdateState(false); }
    void UpdateState(bool isShow);

  private:
    int32_t m_costId = -1;
};

} // namespace client
