#pragma once
#include <cstdint>

#include "common/enum_names.h"

// What the effect table says of an effect.
namespace client {

// Where on a model an effect sits.
enum class EffectMountPoint : uint8_t { Top, Middle, Bottom, LeftHand, RightHand };
ENUM_NAMES(EffectMountPoint, Top, Middle, Bottom, LeftHand, RightHand)
// What an effect does to the whole model while it lasts.
enum class EffectSpecialType : uint8_t { NONE, STEALTH, BLINK, DISSOLVE, LINK, GLOW, DEATH, UIFOLLOW };
ENUM_NAMES(EffectSpecialType, NONE, STEALTH, BLINK, DISSOLVE, LINK, GLOW, DEATH, UIFOLLOW)

} // namespace client
