#pragma once
#include <cstdint>

#include "common/enum_names.h"

namespace sim {

// Weapon class for the damage bonuses of avatar levels.
enum class WeaponIlk : int32_t { Default, Pistol, ShotGun, SubmachineGun, Rifle, SniperGun };
ENUM_NAMES(WeaponIlk, Default, Pistol, ShotGun, SubmachineGun, Rifle, SniperGun)
// Selects how a character holds the weapon.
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
