#include "sim/actors/forbidden_system.h"
#include "sim/combat/combat_fsm_states.h"
#include "sim/combat/weapon_utils.h"
#include "sim/commands/switch.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"
#include "sim/model/weapon.h"
#include "sim/runtime/entity_command_buffer_system.h"

// Combat state Switch: puts the weapon away, then draws the next one.
namespace sim::ComBatFsmSwitch {
namespace {

int32_t PhaseTicks(int32_t time) { return std::max(time, 2); }

} // namespace

bool CanSwitchWeapon(Frame& frame, EntityHandle entity) {
    const WeaponContainer& weapons = frame.Get<WeaponContainer>(entity);
    return (!weapons.First.IsNull() || !weapons.Second.IsNull()) &&
           !ForbiddenSystem::CheckForbiddenAction(frame, entity, ForbiddenType::SwitchWeapon);
}

bool CheckAndSwitchWeapon(Frame& frame, const CombatCharacter& c) {
    if (!c.HasCommand || !CanSwitchWeapon(frame, c.Entity)) return false;
    const CommandSwitch* command = CommandSwitch::Check(frame, c.Entity);
    if (!command || command->Index < -1) return false;
    // The slot comes from a player, so it may be empty or invalid.
    int32_t target = WeaponUtils::GetSwitchIndex(frame, c.Entity, command->Index);
    if (WeaponUtils::Weapon(*c.Weapon, target).IsNull()) return false;
    c.Weapon->SwitchIndex = target; // stored now: the weapon in hand may change before the switch
    return true;
}

bool CheckInSwitchWeapon(Frame& frame, const CombatCharacter& c) {
    return !c.Weapon->IsOut && CheckAndSwitchWeapon(frame, c);
}

CombatState ChangeToSwitch(Frame& frame, const CombatCharacter& c) {
    SwitchOut(frame, c);
    c.Weapon->AimTime = 0;
    return CombatState::Switch;
}

void SwitchOut(Frame& frame, const CombatCharacter& c) {
    c.Fsm->Duration = PhaseTicks(WeaponUtils::Weapon(*c.Weapon).SwitchOutTime);
    c.Weapon->IsOut = true;
    c.Weapon->TotalSwitchTime =
        c.Fsm->Duration + PhaseTicks(WeaponUtils::GetSwitchTargetWeapon(frame, c.Entity).SwitchInTime);
    c.Weapon->TempSwitchTime = 0;
    c.Fsm->State = CombatState::Switch;
}

void SwitchWeapon(Frame& frame, const CombatCharacter& c) {
    const WeaponInst current = WeaponUtils::Weapon(*c.Weapon);
    const WeaponInst target = WeaponUtils::GetSwitchTargetWeapon(frame, c.Entity);
    // If the target was discarded or is in hand already, the weapon in hand is drawn again.
    if (!target.IsNull() && target.Index != current.Index) {
        WeaponUtils::SwitchOutWeapon(frame, c.Entity, current);
        c.Weapon->CurIndex = target.Index;
        c.Weapon->LastIndex = current.Index;
        WeaponUtils::SwitchInWeapon(frame, c.Entity, target, current.WeaponId);
        EntityCommandBufferSystem::PushEvent<EventTriggerSwitch>(frame, c.Entity, target.WeaponId);
    }
    c.Weapon->SwitchIndex = 0;
}

void SwitchIn(Frame&, const CombatCharacter& c) {
    c.Fsm->Duration = PhaseTicks(WeaponUtils::Weapon(*c.Weapon).SwitchInTime);
    c.Weapon->IsOut = false;
    c.Fsm->State = CombatState::Switch;
}

CombatState Deal(Frame& frame, const CombatCharacter& c) {
    ProfilerScope scope("ComBatFsmSwitchState Deal");
    c.Weapon->ReloadTime = 0;
    if (!CanSwitchWeapon(frame, c.Entity)) return CombatFsmIdle::CheckAndInIdle(frame, c);
    ++c.Weapon->TempSwitchTime;
    if (--c.Fsm->Duration != 0) {
        if (CheckInSwitchWeapon(frame, c)) SwitchOut(frame, c);
        return CombatState::Switch;
    }
    if (!c.Weapon->IsOut) return CombatFsmIdle::CheckAndInIdle(frame, c);
    SwitchWeapon(frame, c);
    SwitchIn(frame, c);
    return CombatState::Switch;
}

} // namespace sim::ComBatFsmSwitch
