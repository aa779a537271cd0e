#pragma once
#include "sim/model/record.h"

namespace sim {

// Things that state graphs set on an entity for others to read.
struct ParamContainer {
    int32_t AcState = 0;               // animation set
    int32_t PeculiarEventKey = 0;      // event that leaves the peculiar state; -1: none
    int32_t PlayerPenetrateBullet = 0; // next bullets that pass players
    int32_t ShapeState = 0;            // scale: 1 + ShapeState / 10
    int32_t TimeEnd = 0;               // tick at which the countdown ends
    int32_t TimeTotal = 0;             // its length; 0: none runs
    int32_t WallPenetrateBullet = 0;   // next bullets that pass walls
    Bool32 CanStillness;
    Bool32 InPeculiarState;
    Bool32 InPeculiarStateOld; // what readers see: the value of the last update
    Bool32 IsModelShow;
    Bool32 TimeGrow; // shown counting up
    RECORD(ParamContainer, 1237, AcState, PeculiarEventKey, PlayerPenetrateBullet, ShapeState, TimeEnd, TimeTotal,
           WallPenetrateBullet, CanStillness, InPeculiarState, InPeculiarStateOld, IsModelShow, TimeGrow)
};

// Numbers by variable key. Keys below 1 don't exist.
struct NodeContainer {
    FrameDictionaryRef<int32_t, FixedNum> Dict;
    RECORD(NodeContainer, 1249, Dict)
};

} // namespace sim
