#pragma once
#include "sim/model/enums.h"
#include "sim/model/record.h"

namespace sim {

// How a camera shakes.
struct ShakeInfo {
    sim::ShakeType ShakeType{};
    FixedNum ShakeTime;
    FixedNum ShakeAmount;
    FixedNum ShakeSpeed;
    RECORD(ShakeInfo, 1301, ShakeType, ShakeTime, ShakeAmount, ShakeSpeed)
};

} // namespace sim
