#pragma once
#include "sim/model/record.h"

namespace sim {

// When and on whose account an entity came into being.
struct CreateContainer {
    int32_t Tick = 0;
    EntityHandle Initiator;
    RECORD(CreateContainer, 571, Tick, Initiator)
};

} // namespace sim
