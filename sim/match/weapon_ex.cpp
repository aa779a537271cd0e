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

int32_t GetWeaponPickCount(ThreadFrameView frame, EntityHandle entity, const PropInst& propInst) {
    if (!frame->Has<WeaponContainer>(entity)) return 0;
    int32_t count = WeaponUtils::WeaponCount(frame, entity) - 1;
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

} // namespace sim::WeaponEx
