#include "sim/actors/forbidden_system.h"
#include "sim/combat/combat_fsm_states.h"
#include "sim/combat/input_system.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/input_link.h"
#include "sim/model/weapon.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/weapon_config.h"

namespace sim::CombatFsmAim {

bool CheckAim(Frame& frame, const CombatCharacter& c) {
    if (!c.Link->Player.IsValid() || c.Link->Type != InputType::Attack) return false;
    const WeaponInst& weapon = WeaponUtils::Weapon(*c.Weapon);
    return weapon.BulletNum >= weapon.ConsumeBulletNum && frame.Number() - c.Weapon->LastAimTick > 1 &&
           InputSystem::IsGiven(c.Avatar->Act) &&
           WeaponConfig::GetData(weapon.WeaponId).OptType == WeaponOptType::Single &&
           !FrameExtensions::InBanInteracting(frame) &&
           !ForbiddenSystem::CheckForbiddenAction(frame, c.Entity, ForbiddenType::Aim);
}

CombatState InAim(Frame&, const CombatCharacter& c) {
    c.Weapon->PreheatTime = 0;
    c.Weapon->WeaponDirection = c.Avatar->Act;
    c.Weapon->AimTime = 0;
    c.Fsm->Duration = 0;
    return c.Fsm->State = CombatState::Aim;
}

CombatState Deal(Frame& frame, const CombatCharacter& c) {
    ProfilerScope scope("CombatFsmAimState Deal");
    c.Weapon->ReloadTime = 0;
    if (ForbiddenSystem::CheckForbiddenAction(frame, c.Entity, ForbiddenType::Aim))
        return CombatFsmIdle::CheckAndInIdle(frame, c);
    using enum CombatFsmIdle::FollowUp;
    if (const auto next = CombatFsmIdle::Follow(frame, c, {ReplenishBlood, Switch, Reload})) return *next;

    const WeaponInst& weapon = WeaponUtils::Weapon(*c.Weapon);
    c.Weapon->LastAimTick = frame.Number();
    if (FixedNum(frame.Number() - c.Weapon->LastAttackTick) >= weapon.AttackInterval) ++c.Weapon->AimTime;
    if (const auto next = CombatFsmIdle::Follow(frame, c, {Attack})) return *next;

    if (InputSystem::IsGiven(c.Avatar->Act)) {
        if (WeaponConfig::GetData(weapon.WeaponId).OptType == WeaponOptType::Single)
            c.Weapon->LastAimDirection = c.Avatar->Act;
        return CombatState::Aim;
    }
    // The stick was released: keep aiming for a short time.
    int32_t& left = c.Fsm->Duration;
    if (left == 0) left = PrototypeConfig::GetDelayChangeFsm();
    if (left > 0) --left;
    return left == 0 ? CombatFsmIdle::CheckAndInIdle(frame, c) : CombatState::Aim;
}

} // namespace sim::CombatFsmAim
