#include "engine/ui/quad.h"

#include <glm/common.hpp>

namespace engine {

bool Clip::Contains(vec2 point) const {
    vec2 away = glm::abs(point - Center);
    return away.x <= Half.x && away.y <= Half.y;
}

Clip Intersect(const Clip& outer, const Clip& inner) {
    vec2 low = glm::max(outer.Center - outer.Half, inner.Center - inner.Half);
    vec2 high = glm::min(outer.Center + outer.Half, inner.Center + inner.Half);
    return {(low + high) * 0.5f, glm::max((high - low) * 0.5f, 0.f), inner.Radius,
            inner.Picture ? inner.Picture : outer.Picture};
}

Color Mix(Color a, Color b, float t) {
    auto part = [t](uint8_t x, uint8_t y) { return uint8_t(float(x) + float(y - x) * t + 0.5f); };
    return {part(a.R, b.R), part(a.G, b.G), part(a.B, b.B), part(a.A, b.A)};
}

} // namespace engine
