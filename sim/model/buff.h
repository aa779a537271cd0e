#pragma once
#include "sim/model/record.h"

namespace sim {

struct BuffInst {
    int32_t BuffId = 0;
    int32_t Duration = 0;    // ticks from RefreshTick; 0: until removed
    int32_t GraphInstId = 0; // the buff's state graph; 0: none
    int32_t InstId = 0;      // key in BuffDict
    int32_t LayerVal = 0;
    int32_t RefreshTick = 0; // tick of the last application
    Bool32 IsInterrupt;      // removed before it expired
    Bool32 IsRemove;         // marked for removal by the main-thread buff system
    EntityHandle Source;
    RECORD(BuffInst, 653, BuffId, Duration, GraphInstId, InstId, LayerVal, RefreshTick, IsInterrupt, IsRemove, Source)
};

struct BuffContainer {
    int32_t InstId = 0; // last buff instance id; incremented before use
    FrameDictionaryRef<int32_t, BuffInst> BuffDict;
    RECORD(BuffContainer, 659, InstId, BuffDict)
};

} // namespace sim
