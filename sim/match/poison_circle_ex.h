#pragma once
#include "sim/model/core.h"

// What others ask about the poison circle.
namespace sim {

struct PoisonCircle;
struct PoisonCircleData;

namespace PoisonCircleEx {

PoisonCircle* GetPoisonCircle(ThreadFrameView frame);                           // null: none yet
const PoisonCircleData* GetPoisonCircleData(ThreadFrameView frame);             // of the stage under way; null: none
FixedNum GetPoisonCircleDistance(ThreadFrameView frame, FixedVector3 position); // to its edge; below 0: outside
FixedNum GetPoisonCircleDistance(ThreadFrameView frame, EntityHandle entity,
                                 bool isShowLog = false); // none: the largest

} // namespace PoisonCircleEx
} // namespace sim
