#pragma once
#include "sim/model/delay_create.h"
#include "sim/model/record.h"

namespace sim {

struct PoisonCircle {
    int32_t CreateTime = 0; // start tick of the stage
    int32_t CurrIndex = 0;  // current stage
    int32_t StartShrinkTime = 0;
    Bool32 InShrink;
    FrameDictionaryRef<int32_t, DelayCreateData> delayCreateDict; // entities to create, by tick
    FixedNum CurrRadius;
    FixedNum MaxRadius;       // radius at the start of the shrinking
    FixedVector3 EndPosition; // centre after the shrinking
    FixedVector3 StartPosition;
    RECORD(PoisonCircle, 977, CreateTime, CurrIndex, StartShrinkTime, InShrink, delayCreateDict, CurrRadius, MaxRadius,
           EndPosition, StartPosition)
};

} // namespace sim
