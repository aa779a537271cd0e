#pragma once
#include "sim/model/record.h"

namespace sim {

// Entities that will be made in a later tick.
struct EndEntity {
    int32_t EntityIndex = 0; // template, PrototypeConfig
    int32_t Flag = 0;        // team
    int32_t GraphId = 0;     // started on it; 0: none
    EntityHandle Initiator;
    FixedVector2 Direction;
    FixedVector3 Point;
    RECORD(EndEntity, 967, EntityIndex, Flag, GraphId, Initiator, Direction, Point)
};

struct DelayCreateData {
    FrameListRef<EndEntity> delayCreateList; // in the order of creation
    RECORD(DelayCreateData, 971, delayCreateList)
};

} // namespace sim
