#pragma once
#include <vector>

#include "common/record.h"
#include "engine/reflect/kind.h"

namespace engine {

struct GradientKey {
    float time = 0; // 0 to 1
    Color color;
    RECORD(GradientKey, 1, time, color)
};
// A colour gradient over 0 to 1, including alpha.
struct Gradient {
    std::vector<GradientKey> keys; // sorted by time
    Color At(float time) const;    // white without keys
    RECORD(Gradient, 1, keys)
};

} // namespace engine
