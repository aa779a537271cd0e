#include "sim/combat/combat_signals_utils.h"

#include "sim/actors/pursuit.h"
#include "sim/graphs/sd_events.h"
#include "sim/model/bullet.h"
#include "sim/model/frame.h"

namespace sim::CombatSignalsUtils {

void OnBulletHit(Frame& frame, EntityHandle bullet, EntityHandle target) {
    const Bullet* found = frame.TryGet<Bullet>(bullet);
    if (!found) return;
    ProfilerScope scope("StateDevSystem Bullet Hit Event");
    const Bullet data = *found; // copied: a state graph may remove the bullet
    SdHitEvent::ExecuteEvent(frame, data.Initiator, target, bullet);
    SdCommonHitEvent::ExecuteEvent(frame, data.Initiator, true, target, data.WeaponId, false, data.HarmInfo,
                                   data.WeaponDirection);
}

void OnMeleeHit(Frame& frame, EntityHandle source, EntityHandle target, int32_t weaponId, bool chargeAttack,
                const HarmInfo& harmInfo, FixedVector2 direction) {
    ProfilerScope scope("StateDevSystem Melee Hit Event");
    SdMeleeHitEvent::ExecuteEvent(frame, source, target, weaponId, chargeAttack, harmInfo, direction);
    SdCommonHitEvent::ExecuteEvent(frame, source, false, target, weaponId, chargeAttack, harmInfo, direction);
    SdBeingMeleeHitEvent::ExecuteEvent(frame, target, source, weaponId, chargeAttack, harmInfo, direction);
}

void OnSwitchWeapon(Frame& frame, EntityHandle entity, int32_t weaponId, SwitchWeaponType type) {
    ProfilerScope scope("StateDevSystem Switch Weapon Event");
    SdSwitchWeaponEvent::ExecuteEvent(frame, entity, weaponId, type);
    SdSwitchWeapon2Event::ExecuteEvent(frame, entity, weaponId, type);
}

void OnFsmStateChange(Frame& frame, EntityHandle entity, CombatState previousState, CombatState state) {
    ProfilerScope scope("StateDevSystem FsmState Change Event");
    SdFsmStateChangeEvent::ExecuteEvent(frame, entity, previousState, state);
    SdFsmStateChange2Event::ExecuteEvent(frame, entity, previousState, state);
    SdFamStateChange3Event::ExecuteEvent(frame, entity, previousState, state);
    AICoreSystem::OnCombatFsmChanged(frame, entity, state, previousState);
}

} // namespace sim::CombatSignalsUtils
