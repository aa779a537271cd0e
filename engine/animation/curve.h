#pragma once
#include <vector>

#include "common/enum_names.h"
#include "common/record.h"

// A value that changes over time: through its keys, each with a slope on either side.
namespace engine {

struct CurveKey {
    float time = 0, value = 0;
    float in = 0, out = 0; // slopes before and after it; infinite: the value jumps
    RECORD(CurveKey, 1, time, value, in, out)
};
struct Curve {
    std::vector<CurveKey> keys; // by time
    float At(float time) const; // the first and last value hold beyond the ends; 0 without keys
    float EndTime() const { return keys.empty() ? 0 : keys.back().time; }

    static Curve Linear(float fromTime, float fromValue, float toTime, float toValue);
    static Curve EaseInOut(float fromTime, float fromValue, float toTime, float toValue); // flat at both ends
    void Smooth();   // slopes that lead softly through the keys and never beyond a highest or lowest one
    void Straight(); // straight lines from key to key
    void Steps();    // each value holds until the next key

    RECORD(Curve, 1, keys)
};

// Ready-made ways from 0 to 1.
enum class Ease : uint8_t { OutQuad, Linear, InQuad, InOutQuad, OutCubic, InOutCubic, OutBack, InBack, OutElastic };
ENUM_NAMES(Ease, OutQuad, Linear, InQuad, InOutQuad, OutCubic, InOutCubic, OutBack, InBack, OutElastic)
float Eased(Ease way, float progress);

} // namespace engine
