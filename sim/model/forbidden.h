#pragma once
#include "common/enum_names.h"
#include "sim/model/record.h"

namespace sim {

enum class ForbiddenType : int32_t {
    All,
    Move,
    Rotate,
    Aim,
    Attack,
    ReloadBullet,
    SwitchWeapon,
    ActiveSkills,
    PassiveSkills,
    ReplenishBlood,
    UseTacticalProp,
    Pick,
};
ENUM_NAMES(ForbiddenType, All, Move, Rotate, Aim, Attack, ReloadBullet, SwitchWeapon, ActiveSkills, PassiveSkills,
           ReplenishBlood, UseTacticalProp, Pick)

// Number of active bans for each kind of action. Above 0: the action is banned.
struct Forbidden {
    int32_t ActiveSkills = 0;
    int32_t Aim = 0;
    int32_t Attack = 0;
    int32_t Move = 0;
    int32_t PassiveSkills = 0;
    int32_t Pick = 0;
    int32_t ReloadBullet = 0;
    int32_t ReplenishBlood = 0;
    int32_t Rotate = 0;
    int32_t SwitchWeapon = 0;
    int32_t UseTacticalProp = 0;
    FrameDictionaryRef<int32_t, int32_t> BuffDict; // number of bans by buff id
    RECORD(Forbidden, 733, ActiveSkills, Aim, Attack, Move, PassiveSkills, Pick, ReloadBullet, ReplenishBlood, Rotate,
           SwitchWeapon, UseTacticalProp, BuffDict)
};

} // namespace sim
