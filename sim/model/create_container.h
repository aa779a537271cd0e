#pragma once
#include "sim/model/record.h"

namespace sim {

// When an entity was created, and for which initiator.
struct CreateContainer {
    int32_t Tick = 0;
    EntityHandle Initiator;
    RECORD(CreateContainer, 571, Tick, Initiator)
};

} // namespace sim
