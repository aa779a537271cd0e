#pragma once
#include <vector>

#include "engine/ui/graphic.h"

namespace client {

// Brightens all pictures and words that show below it, or darkens them: h = 1 is twice as bright, -1 half.
class Highlight : public engine::Component {
  public:
    float h = 0;

    void Init();
    void UpdateH();         // when h has changed
    void UpdateHighlight(); // now

  private:
    struct Target {
        engine::Ref<engine::Graphic> Shown;
        engine::MaterialPtr Material;
    };
    float m_h = -1000;
    std::vector<Target> m_images, m_texts;
};

struct HighlightNot : engine::Component {}; // its object stays as it is

} // namespace client
