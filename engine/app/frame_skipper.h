#pragma once
#include <vector>

#include "engine/ui/painter.h"

namespace engine {

class CommandBuffer;

// Skips frames that would look the same as the last one. Only possible without a 3D scene.
class FrameSkipper {
  public:
    // False: draw the frame; it is remembered for the next comparison.
    bool IsUnchanged(const CommandBuffer& scene, const Painter& interface);

  private:
    std::vector<Quad> m_quads;
    std::vector<QuadBatch> m_batches;
    // Number of frames to skip at most: a window that was covered by another one may have lost its content.
    static constexpr int MaxSkipped = 15;
    int m_frames = MaxSkipped; // skipped so far
};

} // namespace engine
