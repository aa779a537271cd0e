#pragma once
#include "sim/model/core.h"

// Random positions for bots to move to.
namespace sim::CommonEx {

// A random reachable position around center; FixedVector3::MaxValue() means the origin. correct: keeps it out of the
// poison.
FixedVector3 GetRandomPosition(ThreadFrameView frame, EntityHandle entity, FixedVector3 center, FixedNum radius,
                               bool correct, bool isShowLog);

} // namespace sim::CommonEx
