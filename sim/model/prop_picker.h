#pragma once
#include "sim/model/record.h"

namespace sim {

struct PickInfo {
    int32_t CurProgress = 0;
    int32_t InstId = 0;
    int32_t MaxProgress = 0; // CurProgress at which the pick completes
    int32_t NodeId = 0;
    int32_t ProdId = 0; // id of the prop
    RECORD(PickInfo, 821, CurProgress, InstId, MaxProgress, NodeId, ProdId)
};

struct PickPropNodeInfo {
    int32_t InstId = 0;
    int32_t NodeId = 0;
    RECORD(PickPropNodeInfo, 823, InstId, NodeId)
};

// The props that a character is picking up.
struct PropNodePicker {
    int32_t InstId = 0; // prop chosen by the player; 0: none
    int32_t NodeId = 0;
    Bool32 IsAutoPickUp;
    Bool32 IsOpenSteal;                              // steal mode: picks up props from farther away
    FrameDictionaryRef<int32_t, Bool32> NodeIdDict;  // prop nodes that the character picks from
    FrameDictionaryRef<int32_t, PickInfo> PickInfos; // by instance id of the prop
    FixedNum PickRange;
    RECORD(PropNodePicker, 827, InstId, NodeId, IsAutoPickUp, IsOpenSteal, NodeIdDict, PickInfos, PickRange)

    void ResetManualTarget() { InstId = NodeId = 0; }
};

} // namespace sim
