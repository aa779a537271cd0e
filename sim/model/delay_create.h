#pragma once
#include "sim/model/record.h"

namespace sim {

// Entities to be created in a later tick.
struct EndEntity {
    int32_t EntityIndex = 0; // id of the entity template in PrototypeConfig
    int32_t Flag = 0;        // team flag
    int32_t GraphId = 0;     // state graph started on the entity; 0: none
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
