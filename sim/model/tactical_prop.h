#pragma once
#include "sim/model/record.h"

namespace sim {

// A thrown tactical prop.
struct TacticalProp {
    int32_t CreateTime = 0;
    int32_t Id = 0;           // id in TacticalPropConfig
    int32_t LandingTime = 0;  // tick at which it comes to rest
    int32_t LandingTime2 = 0; // tick at which it first touches the ground
    int32_t SkinId = 0;
    Bool32 IsBlast; // has exploded
    EntityHandle Initiator;
    FixedNum MaxHeight; // height of the trajectory's arc
    FixedNum RollDistance;
    FixedVector2 Direction;
    FixedVector3 MarkPoint; // landing position
    RECORD(TacticalProp, 881, CreateTime, Id, LandingTime, LandingTime2, SkinId, IsBlast, Initiator, MaxHeight,
           RollDistance, Direction, MarkPoint)
};

} // namespace sim
