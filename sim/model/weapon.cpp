#include "sim/model/weapon.h"

#include "sim/model/frame.h"

namespace sim::WeaponUtils {

static constexpr WeaponInst Empty;

WeaponInst* Slot(WeaponContainer& container, int32_t index) {
    switch (index) {
    case 0:
        return &container.Default;
    case 1:
        return &container.First;
    case 2:
        return &container.Second;
    default:
        return nullptr;
    }
}

const WeaponInst& Weapon(const WeaponContainer& container, int32_t index) {
    const WeaponInst* slot = Slot(const_cast<WeaponContainer&>(container), index == -1 ? container.CurIndex : index);
    return slot ? *slot : Empty;
}

const WeaponInst& Weapon(ThreadFrameView frame, EntityHandle entity, int32_t index) {
    const WeaponContainer* container = frame->TryGet<WeaponContainer>(entity);
    return container ? Weapon(*container, index) : Empty;
}

} // namespace sim::WeaponUtils
