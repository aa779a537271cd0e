#pragma once
#include "sim/model/record.h"

namespace sim {

// Marks an entity that goes at the end of the tick.
struct CommonContainer {
    Bool32 IsRemove;
    EntityHandle Killer; // who removed it, when somebody did
    RECORD(CommonContainer, 1259, IsRemove, Killer)
};

} // namespace sim
