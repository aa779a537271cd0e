#pragma once
#include <vector>

#include "engine/reflect/color.h"
#include "engine/scene/component.h"

namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace client {

// Applies one colour of a list to its texts and images.
class UIColorItem : public engine::Component {
  public:
    // An empty list stands for the text or image on the same object.
    std::vector<engine::Ref<engine::Text>> textList;
    std::vector<engine::Ref<engine::Image>> imgList;
    std::vector<engine::Color> colorList;

    void SetColor(int32_t index);

  private:
    int32_t m_index = -1;
};

} // namespace client
