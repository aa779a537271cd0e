#pragma once
#include "common/enum_names.h"
#include "sim/model/record.h"

namespace sim {

enum class ShakeType : uint8_t { Random, TopBottom, LeftRight };
ENUM_NAMES(ShakeType, Random, TopBottom, LeftRight)

// Parameters of a camera shake.
struct ShakeInfo {
    sim::ShakeType ShakeType{};
    FixedNum ShakeTime; // in seconds
    FixedNum ShakeAmount;
    FixedNum ShakeSpeed;
    RECORD(ShakeInfo, 1301, ShakeType, ShakeTime, ShakeAmount, ShakeSpeed)
};

} // namespace sim
