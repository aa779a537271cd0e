#pragma once
#include "sim/model/enums.h"

// Kinds that several tables name, beside those of the data model.
namespace sim {

enum class UseState : int32_t { Any, Create, Receive };

// Which weapons a level's damage bonus is for.
enum class WeaponIlk : int32_t { Default, Pistol, ShotGun, SubmachineGun, Rifle, SniperGun };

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

enum class SdVarType : int32_t { Set, Get };

} // namespace sim
