#pragma once
#include "sim/model/forbidden.h"

namespace sim {

// Actions that are banned during a knock-back.
constexpr ForbiddenType RepelBans[] = {
    ForbiddenType::Move,         ForbiddenType::Rotate,         ForbiddenType::Aim,
    ForbiddenType::Attack,       ForbiddenType::ReloadBullet,   ForbiddenType::SwitchWeapon,
    ForbiddenType::ActiveSkills, ForbiddenType::ReplenishBlood, ForbiddenType::UseTacticalProp,
    ForbiddenType::Pick};

} // namespace sim
