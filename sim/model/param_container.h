#pragma once
#include "sim/model/record.h"

namespace sim {

// Parameters of an entity that state graphs set and other code reads.
struct ParamContainer {
    int32_t AcState = 0;               // id of the animation set
    int32_t PeculiarEventKey = 0;      // event that ends the peculiar state; -1: none
    int32_t PlayerPenetrateBullet = 0; // number of next bullets that pass through players
    int32_t ShapeState = 0;            // scale of the model: 1 + ShapeState / 10
    int32_t TimeEnd = 0;               // tick at which the countdown ends
    int32_t TimeTotal = 0;             // length of the countdown in ticks; 0: no countdown
    int32_t WallPenetrateBullet = 0;   // number of next bullets that pass through walls
    Bool32 CanStillness;
    Bool32 InPeculiarState;
    Bool32 InPeculiarStateOld; // InPeculiarState as of the last update, which is what other code reads
    Bool32 IsModelShow;
    Bool32 TimeGrow; // the countdown is shown counting up
    RECORD(ParamContainer, 1237, AcState, PeculiarEventKey, PlayerPenetrateBullet, ShapeState, TimeEnd, TimeTotal,
           WallPenetrateBullet, CanStillness, InPeculiarState, InPeculiarStateOld, IsModelShow, TimeGrow)
};

// Graph variables of an entity by key. Keys below 1 are invalid.
struct NodeContainer {
    FrameDictionaryRef<int32_t, FixedNum> Dict;
    RECORD(NodeContainer, 1249, Dict)
};

} // namespace sim
