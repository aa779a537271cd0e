#include "sim/match/weapon_ex.h"

#include "sim/combat/weapon_utils.h"
#include "sim/model/frame.h"
#include "sim/model/prop.h"
#include "sim/model/weapon.h"
#include "sim/tables/weapon_config.h"

namespace sim::WeaponEx {

const WeaponInst& GetWeaponInst(ThreadFrameView frame, EntityHandle entity, WeaponHoldType holdType) {
    const WeaponContainer* weapons = frame->TryGet<WeaponContainer>(entity);
    int32_t current = weapons ? weapons->CurIndex : 0, index = current;
    if (holdType == WeaponHoldType::Default) index = 0;
    if (holdType == WeaponHoldType::Another)
        index = current == 1 || (current == 0 && weapons && !weapons->Second.IsNull()) ? 2 : 1;
    return WeaponUtils::Weapon(frame, entity, index);
}
const WeaponInst& GetCanSwitchWeapon(ThreadFrameView frame, EntityHandle entity) {
    return GetWeaponInst(frame, entity, WeaponHoldType::Another);
}
int32_t GetWeaponCount(ThreadFrameView frame, EntityHandle entity) {
    return frame->Has<WeaponContainer>(entity) ? WeaponUtils::WeaponCount(frame, entity) - 1 : 0;
}
const WeaponData* GetWeaponData(ThreadFrameView frame, EntityHandle entity, WeaponHoldType hold) {
    const WeaponInst& weapon = GetWeaponInst(frame, entity, hold);
    return weapon.IsNull() ? nullptr : &WeaponConfig::GetData(weapon.WeaponId);
}

bool CheckWeaponId(ThreadFrameView frame, EntityHandle entity, WeaponHoldType hold, int32_t weaponId) {
    const WeaponInst& weapon = GetWeaponInst(frame, entity, hold);
    return !weapon.IsNull() && weapon.WeaponId == weaponId;
}
bool CheckWeaponOptType(ThreadFrameView frame, EntityHandle target, WeaponTypeFlag weaponOptType, WeaponHoldType hold) {
    uint32_t type = uint32_t(GetWeaponType(frame, target, hold));
    return type < 16 && (uint32_t(weaponOptType) >> type & 1) != 0;
}
WeaponType GetWeaponType(ThreadFrameView frame, EntityHandle entity, WeaponHoldType hold) {
    const WeaponData* data = GetWeaponData(frame, entity, hold);
    return data ? data->WeaponType : WeaponType::None;
}
WeaponOptType GetWeaponOptType(ThreadFrameView frame, EntityHandle entity, WeaponHoldType hold) {
    const WeaponData* data = GetWeaponData(frame, entity, hold);
    return data ? data->OptType : WeaponOptType::Single;
}
FixedNum GetWeaponAttackRange(ThreadFrameView frame, EntityHandle entity, WeaponHoldType hold) {
    const WeaponInst& weapon = GetWeaponInst(frame, entity, hold);
    if (weapon.IsNull()) return 0;
    int32_t aimTime = frame->Get<WeaponContainer>(entity).AimTime;
    if (aimTime == 0) return weapon.BulletRange + Min(0, weapon.BulletExtraRange);
    return weapon.BulletRange +
           Min(aimTime * WeaponConfig::GetData(weapon.WeaponId).GrowRange, weapon.BulletExtraRange);
}
FixedNum GetWeaponRange(ThreadFrameView frame, EntityHandle entity, WeaponHoldType holdType) {
    return GetWeaponAttackRange(frame, entity, holdType);
}
int32_t GetWeaponClipSize(ThreadFrameView frame, EntityHandle entity, WeaponHoldType hold) {
    return GetWeaponInst(frame, entity, hold).ClipSize;
}
int32_t GetWeaponBulletCount(ThreadFrameView frame, EntityHandle entity, WeaponHoldType hold) {
    return GetWeaponInst(frame, entity, hold).BulletNum;
}
int32_t GetWeaponConsumeBulletNum(ThreadFrameView frame, EntityHandle entity, WeaponHoldType hold) {
    return GetWeaponInst(frame, entity, hold).ConsumeBulletNum;
}
int32_t GetWeaponAttackInterval(ThreadFrameView frame, EntityHandle entity) {
    const WeaponData* data = GetWeaponData(frame, entity, WeaponHoldType::Current);
    return data ? data->AttackInterval.ToInt() : INT32_MAX;
}

int32_t GetWeaponPickCount(ThreadFrameView frame, EntityHandle entity, const PropInst& propInst) {
    if (!frame->Has<WeaponContainer>(entity)) return 0;
    int32_t count = GetWeaponCount(frame, entity);
    if (count <= 0) return 1;
    auto held = [&](WeaponHoldType hold) -> const WeaponData& {
        return WeaponConfig::GetData(GetWeaponInst(frame, entity, hold).WeaponId);
    };
    const WeaponData &offered = WeaponConfig::GetData(propInst.PropId), &current = held(WeaponHoldType::Current);
    if (count == 1) return offered.KId != current.KId;
    const WeaponData& another = held(WeaponHoldType::Another);
    if (current.KLevel < offered.KLevel && offered.KId != another.KId) return 1;
    return another.KLevel < offered.KLevel && offered.KId != current.KId;
}
bool CheckPickWeapon(ThreadFrameView frame, EntityHandle entity, const PropInst& propInst) {
    return GetWeaponPickCount(frame, entity, propInst) > 0;
}

} // namespace sim::WeaponEx
