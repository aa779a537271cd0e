#pragma once
#include <span>

#include "sim/model/core.h"

namespace sim {

struct PropDistributeData;

namespace PoisonCircleSystem {

// Air drop: the props fly from the start point to their positions, and can be picked after the fall time.
void FallingProps(Frame& frame, FixedVector3 startPoint, FixedVector3 eulerAngles,
                  std::span<const PropDistributeData> props);

} // namespace PoisonCircleSystem
} // namespace sim
