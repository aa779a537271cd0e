#pragma once
#include "sim/model/core.h"

namespace sim::ObstacleUtils {

int32_t Val(ThreadFrameView frame, EntityHandle entity); // team of the obstacle; -100: not an obstacle

} // namespace sim::ObstacleUtils
