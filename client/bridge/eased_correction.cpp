#include "client/bridge/eased_correction.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "client/bridge/numbers.h"
#include "client/bridge/smooth_util.h"

namespace client {

using lockstep::FixedNum;
using sim::SimpleFrame, sim::SimpleFrameBuffer;

// Compares the shown moment with the same moment of the current poses: the difference is a prediction error.
void EasedCorrection::AddError(SimpleFrameBuffer& ring, const SmoothUtil::ShownBetween& shown) {
    const SimpleFrame &from = shown.From, &to = shown.To;
    if (from.Number <= 0) return;
    const SimpleFrame &fromNow = ring[from.Number % ring.Capacity()], &toNow = ring[to.Number % ring.Capacity()];
    if (fromNow.Number != from.Number || toNow.Number != to.Number) return;
    const FixedNum part = FromFloat(shown.Part);
    Left += ToScene(Lerp(from.Position, to.Position, part) - Lerp(fromNow.Position, toNow.Position, part));
    // On a slow network, a charge ends up to 9 units from the predicted position. A longer distance is a teleport,
    // which isn't smoothed.
    if (glm::length(Left) > 10) Left = {};
}

// Small errors fade slowly enough to look like a part of the run instead of a jump.
void EasedCorrection::Fade(float seconds) {
    constexpr float Least = 1, Rate = 8; // units per second; fraction of the error per second
    const float far = glm::length(Left), step = std::max(Least, Rate * far) * seconds;
    Left = far > step ? Left * (1 - step / far) : glm::vec3(0);
}

} // namespace client
