#pragma once
#include "sim/model/core.h"

namespace sim::ObstacleUtils {

int32_t Val(ThreadFrameView frame, EntityHandle entity); // the team of what stands in the way; -100: it is no obstacle

} // namespace sim::ObstacleUtils
