#pragma once
#include "sim/model/record.h"

namespace sim {

struct PickInfo {
    int32_t CurProgress = 0;
    int32_t InstId = 0;
    int32_t MaxProgress = 0; // the pick is done
    int32_t NodeId = 0;
    int32_t ProdId = 0; // the prop's id
    RECORD(PickInfo, 821, CurProgress, InstId, MaxProgress, NodeId, ProdId)
};

struct PickPropNodeInfo {
    int32_t InstId = 0;
    int32_t NodeId = 0;
    RECORD(PickPropNodeInfo, 823, InstId, NodeId)
};

// What a character is picking up.
struct PropNodePicker {
    int32_t InstId = 0; // 0: nothing
    int32_t NodeId = 0;
    Bool32 IsAutoPickUp;
    Bool32 IsOpenSteal;                              // it may steal from others
    FrameDictionaryRef<int32_t, Bool32> NodeIdDict;  // piles it picks from
    FrameDictionaryRef<int32_t, PickInfo> PickInfos; // by prop instance
    FixedNum PickRange;
    RECORD(PropNodePicker, 827, InstId, NodeId, IsAutoPickUp, IsOpenSteal, NodeIdDict, PickInfos, PickRange)

    void ResetManualTarget() { InstId = NodeId = 0; } // what the player chose
};

} // namespace sim
