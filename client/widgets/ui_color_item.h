#pragma once
#include <vector>

#include "engine/reflect/color.h"
#include "engine/scene/component.h"

namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace client {

// Gives its texts and images one colour of a list.
class UIColorItem : public engine::Component {
  public:
    std::vector<engine::Ref<engine::Text>> textList; // none: the one beside it
    std::vector<engine::Ref<engine::Image>> imgList;
    std::vector<engine::Color> colorList;

    void SetColor(int32_t index);

  private:
    int32_t m_index = -1;
};

} // namespace client
