#pragma once
#include <vector>

#include "engine/ui/graphic.h"

namespace client {

// Changes the brightness of all visible images and texts below it: h = 1 doubles it, h = -1 halves it.
class Highlight : public engine::Component {
  public:
    float h = 0;

    void Init();
    void UpdateH();         // updates only if h has changed
    void UpdateHighlight(); // updates always

  private:
    struct Target {
        engine::Ref<engine::Graphic> Shown;
        engine::MaterialPtr Material;
    };
    float m_h = -1000;
    std::vector<Target> m_images, m_texts;
};

struct HighlightNot : engine::Component {}; // excludes its object from the effect

} // namespace client
