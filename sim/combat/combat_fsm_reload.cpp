#include "sim/actors/forbidden_system.h"
#include "sim/combat/combat_fsm_states.h"
#include "sim/combat/weapon_utils.h"
#include "sim/commands/reload.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"
#include "sim/model/knapsack.h"
#include "sim/model/weapon.h"
#include "sim/tables/weapon_config.h"

// Combat state Reload. WeaponSystem completes a reload, so that a throw doesn't interrupt it.
namespace sim::CombatFsmReload {

bool CanReloadBullet(Frame& frame, EntityHandle entity) {
    const WeaponInst& weapon = WeaponUtils::Weapon(frame, entity);
    return weapon.ConsumeBulletNum != 0 && weapon.BulletNum != weapon.ClipSize &&
           !ForbiddenSystem::CheckForbiddenAction(frame, entity, ForbiddenType::ReloadBullet) &&
           WeaponUtils::CanReloadBullet(frame, entity) &&
           frame.Get<Knapsack>(entity).BulletBagVal >= WeaponConfig::GetData(weapon.WeaponId).ConsumeBulletBag;
}

bool CheckAutoReloadBullet(Frame& frame, const CombatCharacter& c) {
    const WeaponInst& weapon = WeaponUtils::Weapon(*c.Weapon);
    return c.Weapon->AutoReload && weapon.BulletNum < WeaponConfig::GetNeedBulletCount(weapon) &&
           CanReloadBullet(frame, c.Entity);
}

bool CheckAndReloadBullet(Frame& frame, const CombatCharacter& c, bool checkAuto) {
    if (c.Weapon->ReloadTime != 0) return false;
    if (checkAuto && CheckAutoReloadBullet(frame, c)) return true;
    return c.HasCommand && CommandReload::Check(frame, c.Entity) && CanReloadBullet(frame, c.Entity);
}

CombatState ChangeToReload(Frame&, const CombatCharacter& c) {
    c.Fsm->Duration = c.Weapon->ReloadTime = std::max(WeaponUtils::Weapon(*c.Weapon).ReloadTime, 5);
    c.Weapon->AimTime = 0;
    return c.Fsm->State = CombatState::Reload;
}

CombatState Deal(Frame& frame, const CombatCharacter& c) {
    ProfilerScope scope("CombatFsmReloadState Deal");
    using enum CombatFsmIdle::FollowUp;
    if (const auto next = CombatFsmIdle::Follow(frame, c, {Attack, Aim, Switch})) {
        c.Weapon->ReloadTime = 0;
        return *next;
    }
    const WeaponInst& weapon = WeaponUtils::Weapon(*c.Weapon);
    if (weapon.ConsumeBulletNum == 0 || weapon.BulletNum == weapon.ClipSize) {
        c.Weapon->ReloadTime = 0;
        return CombatFsmIdle::CheckAndInIdle(frame, c);
    }
    if (const auto next = CombatFsmIdle::Follow(frame, c, {Throwing, ReplenishBlood})) return *next;
    if (!CanReloadBullet(frame, c.Entity)) return CombatFsmIdle::CheckAndInIdle(frame, c);
    if (--c.Fsm->Duration != 0) return CombatState::Reload;
    WeaponUtils::ReloadBullet(frame, c.Entity);
    return CombatFsmIdle::CheckAndInIdle(frame, c);
}

} // namespace sim::CombatFsmReload
