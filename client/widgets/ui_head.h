#pragma once
#include <functional>

#include "engine/scene/component.h"

namespace engine {
struct Image;
}
namespace client {

class DuvButton;

// A player's avatar picture and its frame.
class UIHead : public engine::Component {
  public:
    engine::Ref<engine::Image> headImage, frameImage;
    engine::Ref<DuvButton> btn;

    void InitHead(std::function<void()> clickAc);    // clickAc null: not clickable
    void UpdateImg(int32_t headId, int32_t frameId); // item ids; frameId 0: no frame
    void OnClick();

  private:
    int32_t m_headId = -1, m_frameId = -1;
    std::function<void()> m_clickAc;
};

} // namespace client
