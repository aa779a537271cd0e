#pragma once
#include <cstdint>

#include "common/enum_names.h"

namespace sim {

// Which weapons a level's damage bonus is for.
enum class WeaponIlk : int32_t { Default, Pistol, ShotGun, SubmachineGun, Rifle, SniperGun };
ENUM_NAMES(WeaponIlk, Default, Pistol, ShotGun, SubmachineGun, Rifle, SniperGun)
// The model a weapon is held as.
enum class WeaponType : uint8_t {
    Fist,
    Pistol,
    Rifle,
    ShotGun,
    SniperGun,
    ArcGun,
    LongKnife,
    LongStick,
    SubmachineGun,
    Bazooka,
    Gatling,
    None = 255
};
ENUM_NAMES(WeaponType, Fist, Pistol, Rifle, ShotGun, SniperGun, ArcGun, LongKnife, LongStick, SubmachineGun, Bazooka,
           Gatling, None)

} // namespace sim
