#pragma once
#include "engine/scene/component.h"

namespace engine {
struct Text;
class Object;
} // namespace engine
namespace client {

// Makes a rectangle as large as a text, which may first copy another's words.
class DuvAdaptText : public engine::Component {
  public:
    engine::Ref<engine::Text> copyText, text; // text: none: the one beside it
    engine::Ref<engine::Object> rect;         // none: its own
    bool adaptWidth = false, adaptHeight = false;

    void AdaptText();
    void OnLateFrame() override { AdaptText(); }

  private:
    engine::Ref<engine::Text> m_text;
    engine::Ref<engine::Object> m_rect;
};

} // namespace client
