#pragma once
#include <cstdint>

#include "common/enum_names.h"

// Enumerations of the effect table.
namespace client {

// Attachment point on a model.
enum class EffectMountPoint : uint8_t { Top, Middle, Bottom, LeftHand, RightHand };
ENUM_NAMES(EffectMountPoint, Top, Middle, Bottom, LeftHand, RightHand)
// Effect on the whole model while it is active.
enum class EffectSpecialType : uint8_t { NONE, STEALTH, BLINK, DISSOLVE, LINK, GLOW, DEATH, UIFOLLOW };
ENUM_NAMES(EffectSpecialType, NONE, STEALTH, BLINK, DISSOLVE, LINK, GLOW, DEATH, UIFOLLOW)

} // namespace client
