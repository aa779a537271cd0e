#include "engine/scene/animate.h"

#include <vector>

namespace engine {

static std::vector<AnimateStep>& Steps() { // filled by static initializers
    static std::vector<AnimateStep> steps;
    return steps;
}

bool AddAnimateStep(AnimateStep step) {
    Steps().push_back(step);
    return true;
}

void Animate(float seconds, float unscaledSeconds) {
    for (AnimateStep step : Steps()) step(seconds, unscaledSeconds);
}

} // namespace engine
