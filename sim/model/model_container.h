#pragma once
#include "common/enum_names.h"
#include "sim/model/record.h"

namespace sim {

enum class ModelType : int32_t { TacticalProp, Ability, Bullet };
ENUM_NAMES(ModelType, TacticalProp, Ability, Bullet)

// Selects the model that the view shows.
struct ModelContainer {
    int32_t ModelId = 0;
    ModelType Type{};
    RECORD(ModelContainer, 887, ModelId, Type)
};

} // namespace sim
