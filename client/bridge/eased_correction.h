#pragma once
#include <glm/vec3.hpp>

// What was shown and turns out wrong is taken back slowly: it is added to what is shown, and fades.
namespace sim {
class SimpleFrameBuffer;
}
namespace client {

namespace SmoothUtil {
struct ShownBetween;
}

struct EasedCorrection {
    glm::vec3 Left{0};
    void Note(sim::SimpleFrameBuffer& ring, const SmoothUtil::ShownBetween& shown); // the moment that was shown last
    void Fade(float seconds);
};

} // namespace client
