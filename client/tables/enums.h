#pragma once
#include <cstdint>

#include "common/enum_names.h"
#include "common/record.h"

// Enumerations shared by several tables.
namespace client {

enum class ModuleType : int32_t { None, Season, Task, Reward, Fruit, Equipment };
ENUM_NAMES(ModuleType, None, Season, Task, Reward, Fruit, Equipment)

enum class StoreCostType : int32_t { None, Coin, Diamond, Energy, MCoin };
ENUM_NAMES(StoreCostType, None, Coin, Diamond, Energy, MCoin)

enum class RAAnType : int32_t { Default, Change };
ENUM_NAMES(RAAnType, Default, Change)

} // namespace client
