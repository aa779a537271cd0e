#pragma once
#include "common/enum_names.h"
#include "sim/model/core.h"
#include "sim/model/enum_flags.h"
#include "sim/tables/weapon_type.h"

// Queries about weapons, for bots.
namespace sim {

struct PropInst;
struct WeaponData;
struct WeaponInst;
enum class WeaponOptType : int32_t;
enum class WeaponType : uint8_t;

enum class WeaponHoldType : uint8_t { Default, Current, Another };
ENUM_NAMES(WeaponHoldType, Default, Current, Another)

// Set of weapon types: bit n stands for type n.
enum class WeaponTypeFlag : int32_t {
    Fist = 1,
    Pistol = 2,
    Rifle = 4,
    ShotGun = 8,
    SniperGun = 16,
    ArcGun = 32,
    LongKnife = 64,
    LongStick = 128,
    SubmachineGun = 256,
    Bazooka = 512,
    Gatling = 1024
};
ENUM_NAMES(WeaponTypeFlag, Fist, Pistol, Rifle, ShotGun, SniperGun, ArcGun, LongKnife, LongStick, SubmachineGun,
           Bazooka, Gatling)
SIM_FLAGS(WeaponTypeFlag)

namespace WeaponEx {

// Return an empty instance if there is no weapon.
const WeaponInst& GetWeaponInst(ThreadFrameView frame, EntityHandle entity, WeaponHoldType holdType);
const WeaponInst& GetCanSwitchWeapon(ThreadFrameView frame, EntityHandle entity);
int32_t GetWeaponCount(ThreadFrameView frame, EntityHandle entity); // excludes the default weapon
const WeaponData* GetWeaponData(ThreadFrameView frame, EntityHandle entity, WeaponHoldType hold); // null: no weapon

// Properties of the weapon that `hold` selects; 0 or false without a weapon, unless stated otherwise.
bool CheckWeaponId(ThreadFrameView frame, EntityHandle entity, WeaponHoldType hold, int32_t weaponId);
bool CheckWeaponOptType(ThreadFrameView frame, EntityHandle target, WeaponTypeFlag weaponOptType, WeaponHoldType hold);
WeaponType GetWeaponType(ThreadFrameView frame, EntityHandle entity, WeaponHoldType hold); // None without a weapon
// Returns Single without a weapon.
WeaponOptType GetWeaponOptType(ThreadFrameView frame, EntityHandle entity, WeaponHoldType hold);
// Includes the range added by aiming.
FixedNum GetWeaponAttackRange(ThreadFrameView frame, EntityHandle entity, WeaponHoldType hold);
FixedNum GetWeaponRange(ThreadFrameView frame, EntityHandle entity, WeaponHoldType holdType);
int32_t GetWeaponClipSize(ThreadFrameView frame, EntityHandle entity, WeaponHoldType hold);
int32_t GetWeaponBulletCount(ThreadFrameView frame, EntityHandle entity, WeaponHoldType hold);
int32_t GetWeaponConsumeBulletNum(ThreadFrameView frame, EntityHandle entity, WeaponHoldType hold);
// In ticks, for the current weapon; INT32_MAX without one.
int32_t GetWeaponAttackInterval(ThreadFrameView frame, EntityHandle entity);

// 1 for a weapon worth picking up: a new kind while a slot is free, or a higher level than a carried weapon. Else 0.
int32_t GetWeaponPickCount(ThreadFrameView frame, EntityHandle entity, const PropInst& propInst);
bool CheckPickWeapon(ThreadFrameView frame, EntityHandle entity, const PropInst& propInst);

} // namespace WeaponEx
} // namespace sim
