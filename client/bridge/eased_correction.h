#pragma once
#include <glm/vec3.hpp>

// Reconciliation, which smooths prediction errors: the difference between a wrongly predicted position and the right
// one is added to the view, and fades out.
namespace sim {
class SimpleFrameBuffer;
}
namespace client {

namespace SmoothUtil {
struct ShownBetween;
}

struct EasedCorrection {
    glm::vec3 Left{0}; // the part of the error that is still visible, in units
    // Adds the prediction error of the moment that was shown last.
    void AddError(sim::SimpleFrameBuffer& ring, const SmoothUtil::ShownBetween& shown);
    void Fade(float seconds);
};

} // namespace client
