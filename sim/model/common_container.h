#pragma once
#include "sim/model/record.h"

namespace sim {

// Marks an entity for removal at the end of the tick.
struct CommonContainer {
    Bool32 IsRemove;
    EntityHandle Killer; // entity that caused the removal, if any
    RECORD(CommonContainer, 1259, IsRemove, Killer)
};

} // namespace sim
