#pragma once
#include <cstdint>

#include "common/enum_names.h"

// Kinds of props that can be picked up.
namespace sim {

enum class PropType : int32_t {
    Any = -1,
    Weapon = 0,
    Tactical = 2,
    BulletBag = 4,
    BloodBottleVolume = 6,
    TacVolume = 7
};
ENUM_NAMES(PropType, Any, Weapon, Tactical, BulletBag, BloodBottleVolume, TacVolume)

} // namespace sim
