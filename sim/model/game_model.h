#pragma once
#include <cstdint>

#include "common/enum_names.h"

namespace sim {

enum class GameModel : int32_t { Battle = 0, Reward = 2, Challenge = 3, Versus = 4, AITraining = 100 };
ENUM_NAMES(GameModel, Battle, Reward, Challenge, Versus, AITraining)

} // namespace sim
