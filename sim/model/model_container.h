#pragma once
#include "sim/model/enums.h"
#include "sim/model/record.h"

namespace sim {

// Which model the view shows.
struct ModelContainer {
    int32_t ModelId = 0;
    ModelType Type{};
    RECORD(ModelContainer, 887, ModelId, Type)
};

} // namespace sim
