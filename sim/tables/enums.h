#pragma once
#include "sim/model/enums.h"

// Kinds that several tables name, beside those of the data model.
namespace sim {

enum class UseState : int32_t { Any, Create, Receive };
ENUM_NAMES(UseState, Any, Create, Receive)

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

enum class SdVarType : int32_t { Set, Get };
ENUM_NAMES(SdVarType, Set, Get)

} // namespace sim
