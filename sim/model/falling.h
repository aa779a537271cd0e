#pragma once
#include "sim/model/prop.h"
#include "sim/model/record.h"

namespace sim {

// Air drops, and entities that drop props when they are removed.
struct Falling {
    int32_t FallingId = 0;  // resource that is dropped, id in ResourceConfig
    int32_t Number = 0;     // expected landing tick: if it has passed, nothing drops; 0: no drop is due
    int32_t Type = 0;       // 1: props land at random points within Range
    Bool32 OnRemoveFalling; // the drop happens on removal, at the entity's position
    FixedNum Range;
    FixedVector3 EulerAngles;
    FixedVector3 Position;
    RECORD(Falling, 859, FallingId, Number, Type, OnRemoveFalling, Range, EulerAngles, Position)
};

struct FallData {
    int32_t Number = 0; // tick at which the props land
    FrameListRef<PropDistributeData> PropDs;
    FixedVector3 EulerAngles;
    FixedVector3 Position;
    RECORD(FallData, 863, Number, PropDs, EulerAngles, Position)
};

// All drops that land in the same tick.
struct FallC {
    int32_t Number = 0; // landing tick
    FrameListRef<FallData> Falls;
    RECORD(FallC, 877, Number, Falls)
};

} // namespace sim
