#pragma once
#include <vector>

#include "engine/ui/painter.h"

namespace engine {

class CommandBuffer;

// Whether the window shows already what a frame would draw. Only screens without a moving scene can stand still.
class StillPicture {
  public:
    bool Shows(const CommandBuffer& scene, const Painter& interface); // false: draw it; it is remembered

  private:
    std::vector<Quad> m_quads;
    std::vector<QuadBatch> m_batches;
    // Now and then it is drawn all the same: a window that lay under another one may have lost what it showed.
    static constexpr int Most = 15;
    int m_frames = Most; // that were not drawn
};

} // namespace engine
