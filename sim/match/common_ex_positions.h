#pragma once
#include "sim/model/core.h"

// Places to go to.
namespace sim::CommonEx {

// A random place that can be walked to; a centre of FixedVector3::MaxValue() is the origin.
FixedVector3 GetRandomPosition(ThreadFrameView frame, EntityHandle entity, FixedVector3 center, FixedNum radius,
                               bool correct, bool isShowLog);

} // namespace sim::CommonEx
