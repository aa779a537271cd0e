#include "engine/animation/curve.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace engine {

float Curve::At(float time) const {
    if (keys.empty()) return 0;
    if (!(time > keys.front().time)) return keys.front().value;
    if (time >= keys.back().time) return keys.back().value;
    auto next =
        std::upper_bound(keys.begin(), keys.end(), time, [](float t, const CurveKey& key) { return t < key.time; });
    const CurveKey &a = *(next - 1), &b = *next;
    if (std::isinf(a.out) || std::isinf(b.in)) return a.value;
    float span = b.time - a.time, t = (time - a.time) / span;
    float t2 = t * t, t3 = t2 * t;
    return (2 * t3 - 3 * t2 + 1) * a.value + (t3 - 2 * t2 + t) * span * a.out + (3 * t2 - 2 * t3) * b.value +
           (t3 - t2) * span * b.in;
}

Curve Curve::Linear(float fromTime, float fromValue, float toTime, float toValue) {
    Curve curve{{{fromTime, fromValue}, {toTime, toValue}}};
    curve.Straight();
    return curve;
}

Curve Curve::EaseInOut(float fromTime, float fromValue, float toTime, float toValue) {
    return Curve{{{fromTime, fromValue}, {toTime, toValue}}};
}

static float Slope(const CurveKey& a, const CurveKey& b) {
    return b.time > a.time ? (b.value - a.value) / (b.time - a.time) : 0;
}

void Curve::Smooth() {
    for (size_t i = 0; i < keys.size(); ++i) {
        keys[i].in = keys[i].out = 0;
        if (i == 0 || i + 1 == keys.size()) continue;
        float before = Slope(keys[i - 1], keys[i]), after = Slope(keys[i], keys[i + 1]);
        if (before * after > 0) keys[i].in = keys[i].out = 2 * before * after / (before + after);
    }
}

void Curve::Straight() {
    for (size_t i = 1; i < keys.size(); ++i) keys[i - 1].out = keys[i].in = Slope(keys[i - 1], keys[i]);
}

void Curve::Steps() {
    for (CurveKey& key : keys) key.in = key.out = std::numeric_limits<float>::infinity();
}

float Eased(Ease ease, float progress) {
    float t = std::clamp(progress, 0.f, 1.f), left = 1 - t;
    constexpr float Over = 1.70158f; // gives Back an overshoot of 10 %
    switch (ease) {
    case Ease::Linear:
        return t;
    case Ease::InQuad:
        return t * t;
    case Ease::OutQuad:
        return 1 - left * left;
    case Ease::InOutQuad:
        return t < 0.5f ? 2 * t * t : 1 - 2 * left * left;
    case Ease::OutCubic:
        return 1 - left * left * left;
    case Ease::InOutCubic:
        return t < 0.5f ? 4 * t * t * t : 1 - 4 * left * left * left;
    case Ease::InBack:
        return t * t * ((Over + 1) * t - Over);
    case Ease::OutBack:
        return 1 - left * left * ((Over + 1) * left - Over);
    case Ease::OutElastic:
        if (t <= 0 || t >= 1) return t;
        return 1 + std::exp2(-10 * t) * std::sin((t * 10 - 0.75f) * 2 * std::numbers::pi_v<float> / 3);
    }
    return t;
}

} // namespace engine
