#pragma once
#include <cstdint>

#include "common/enum_names.h"

// Who steers a character.
namespace sim {

enum class BotType : uint8_t { None, GOAP, Training };
ENUM_NAMES(BotType, None, GOAP, Training)
// Bots.
enum class AvatarAIType : uint8_t {
    None,
    Unmanaged, // a person
    Managed,   // a person's character, steered by the AI
    GOAP,      // a bot
    Training,
};
ENUM_NAMES(AvatarAIType, None, Unmanaged, Managed, GOAP, Training)

} // namespace sim
