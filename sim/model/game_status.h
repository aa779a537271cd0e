#pragma once
#include <cstdint>

#include "common/enum_names.h"

namespace sim {

// Phase of the match. Derived from the start ticks of the phases, never stored.
enum class GameStatus : int32_t {
    UnInit = 0,
    Matching = 100,
    Waiting = 200,
    BanInteracting = 500,
    Gaming = 600,
    End = 700
};
ENUM_NAMES(GameStatus, UnInit, Matching, Waiting, BanInteracting, Gaming, End)

} // namespace sim
