#include "engine/app/frame_skipper.h"

#include <algorithm>
#include <cstring>

#include "engine/render/command_buffer.h"
#include "engine/ui/lens.h"

namespace engine {

static bool Moves(const CommandBuffer& scene, const Painter& interface) {
    return scene.Count().Draws > 0 || !Interface::IsFlat() ||
           std::ranges::any_of(interface.Batches(), [](const QuadBatch& batch) {
               return batch.Look || batch.Mask; // a material may be animated, and masks aren't compared
           });
}

template <class T>
static bool IsSame(std::span<const T> now, const std::vector<T>& before) {
    return now.size() == before.size() && (now.empty() || !std::memcmp(now.data(), before.data(), now.size_bytes()));
}

bool FrameSkipper::IsUnchanged(const CommandBuffer& scene, const Painter& interface) {
    if (m_frames < MaxSkipped && !Moves(scene, interface) && IsSame(interface.Quads(), m_quads) &&
        IsSame(interface.Batches(), m_batches)) {
        ++m_frames;
        return true;
    }
    m_frames = 0;
    m_quads.assign(interface.Quads().begin(), interface.Quads().end());
    m_batches.assign(interface.Batches().begin(), interface.Batches().end());
    return false;
}

} // namespace engine
