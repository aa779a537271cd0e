#pragma once
#include "engine/scene/component.h"

namespace engine {
struct Text;
class Object;
} // namespace engine
namespace client {

// Resizes a rectangle to fit a text, which can mirror another text.
class DuvAdaptText : public engine::Component {
  public:
    engine::Ref<engine::Text> copyText, text; // text: the one on the same object if unset
    engine::Ref<engine::Object> rect;         // the component's own object if unset
    bool adaptWidth = false, adaptHeight = false;

    void AdaptText();
    void OnLateFrame() override { AdaptText(); }

  private:
    engine::Ref<engine::Text> m_text;
    engine::Ref<engine::Object> m_rect;
};

} // namespace client
