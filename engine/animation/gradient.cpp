#include "engine/animation/gradient.h"

#include <cmath>

namespace engine {

Color Gradient::At(float time) const {
    if (keys.empty()) return {};
    if (!(time > keys.front().time)) return keys.front().color;
    for (size_t i = 1; i < keys.size(); ++i) {
        if (time >= keys[i].time) continue;
        const GradientKey &a = keys[i - 1], &b = keys[i];
        float part = (time - a.time) / (b.time - a.time);
        auto mix = [part](uint8_t from, uint8_t to) {
            return uint8_t(std::lround(float(from) + (float(to) - float(from)) * part));
        };
        return {mix(a.color.R, b.color.R), mix(a.color.G, b.color.G), mix(a.color.B, b.color.B),
                mix(a.color.A, b.color.A)};
    }
    return keys.back().color;
}

} // namespace engine
