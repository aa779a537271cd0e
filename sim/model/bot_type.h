#pragma once
#include <cstdint>

#include "common/enum_names.h"

// What controls a bot. None: not a bot.
namespace sim {

enum class BotType : uint8_t { None, GOAP, Training };
ENUM_NAMES(BotType, None, GOAP, Training)
// What controls a character.
enum class AvatarAIType : uint8_t {
    None,
    Unmanaged, // a player
    Managed,   // a player's character, taken over by the AI
    GOAP,      // a bot with the GOAP planner
    Training,  // a bot under the training harness
};
ENUM_NAMES(AvatarAIType, None, Unmanaged, Managed, GOAP, Training)

} // namespace sim
