#pragma once
#include <cstdint>
#include <string>

#include "engine/scene/component.h"

namespace engine {
struct Text;
}
namespace client {

// Shows an amount of money in the text on the same object, abbreviated if large: 1000K, 2147M.
class MoneyText : public engine::Component {
  public:
    void SetValue(int32_t val);
    int32_t Val() const { return m_val; }
    static std::string GetConvertText(int32_t val);

  private:
    engine::Ref<engine::Text> m_text;
    int32_t m_val = 0;
};

} // namespace client
