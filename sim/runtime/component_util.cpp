/*
 * Builds components whose starting values come from the config tables, looked up by the id that is
 * also stored in the component.
 */
#include "sim/runtime/component_util.h"

#include "sim/tables/avatar_config.h"
#include "sim/tables/damageable_config.h"
#include "sim/tables/movable_config.h"

namespace sim::ComponentUtil {

Avatar CreateAvatar(int32_t id) {
    Avatar avatar{};
    avatar.AvatarId = id;
    avatar.ViewHeight = AvatarConfig::GetAvatarData(id).ViewHeight;
    return avatar;
}
Damageable CreateDamageable(int32_t id) {
    const DamageableData& data = DamageableConfig::GetData(id);
    Damageable damageable{};
    damageable.Id = id;
    // Current and maximum values start equal: with 200 health in the table, both Health and
    // MaxHealth are 200.
    damageable.Armor = damageable.MaxArmor = data.Armor;
    damageable.Health = damageable.MaxHealth = data.Health;
    return damageable;
}
Movable CreateMovable(int32_t id) {
    const MovableData& data = MovableConfig::GetData(id);
    Movable movable{};
    movable.MoveId = id;
    movable.MaxMoveSpeed = movable.CurrMaxMoveSpeed = data.MoveSpeed;
    movable.MaxRotateSpeed = data.RotateSpeed;
    return movable;
}

} // namespace sim::ComponentUtil
