#pragma once
#include <vector>

#include "common/enum_names.h"
#include "common/record.h"

// Cubic curves through keyframes with explicit slopes.
namespace engine {

struct CurveKey {
    float time = 0, value = 0;
    float in = 0, out = 0; // slopes before and after the key; infinite: a step
    RECORD(CurveKey, 1, time, value, in, out)
};
struct Curve {
    std::vector<CurveKey> keys; // sorted by time
    float At(float time) const; // clamped to the first and last value; 0 without keys
    float EndTime() const { return keys.empty() ? 0 : keys.back().time; }

    static Curve Linear(float fromTime, float fromValue, float toTime, float toValue);
    static Curve EaseInOut(float fromTime, float fromValue, float toTime, float toValue); // slope 0 at both ends
    void Smooth();   // computes smooth slopes without overshooting local extrema
    void Straight(); // linear interpolation
    void Steps();    // constant until the next key

    RECORD(Curve, 1, keys)
};

// Standard easing functions.
enum class Ease : uint8_t { OutQuad, Linear, InQuad, InOutQuad, OutCubic, InOutCubic, OutBack, InBack, OutElastic };
ENUM_NAMES(Ease, OutQuad, Linear, InQuad, InOutQuad, OutCubic, InOutCubic, OutBack, InBack, OutElastic)
float Eased(Ease ease, float progress);

} // namespace engine
