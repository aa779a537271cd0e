#include "sim/actors/forbidden_system.h"
#include "sim/actors/knapsack_system.h"
#include "sim/combat/combat_filter_utils.h"
#include "sim/combat/combat_fsm_states.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/combat/input_system.h"
#include "sim/combat/kda_record_system.h"
#include "sim/commands/replenish_blood.h"
#include "sim/graphs/sd_events.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/frame.h"
#include "sim/model/knapsack.h"
#include "sim/model/weapon.h"
#include "sim/tables/avatar_filter_config.h"
#include "sim/tables/damageable_config.h"
#include "sim/tables/tactical_prop_config.h"

namespace sim::ComBatFsmReplenishBlood {
namespace {

CombatState EndAndInIdle(Frame& frame, const CombatCharacter& c) {
    ReplenishBloodEnd(frame, c.Entity);
    return CombatFsmIdle::CheckAndInIdle(frame, c);
}

void Recover(Frame& frame, EntityHandle entity, int32_t val, RecoverType type) {
    RecoverInfo info = CombatUtils::CreateRecover(frame, entity, {val, RecoverSource::Drug, type});
    CombatUtils::ReceiveRecover(frame, entity, entity, info, false);
}

} // namespace

bool CheckReplenishBlood(Frame& frame, const CombatCharacter& c) {
    if (!c.HasCommand || c.Fsm->State == CombatState::ReplenishBlood) return false;
    const sim::ReplenishBlood* bottle = frame.TryGet<sim::ReplenishBlood>(c.Entity);
    const Damageable& d = *c.Damageable;
    return bottle && bottle->BloodVolume >= 1 && d.Health + d.ReplyHealth < d.MaxHealth + d.MaxReplyHealth &&
           CommandReplenishBlood::Check(frame, c.Entity);
}

CombatState ToReplenishBlood(Frame& frame, const CombatCharacter& c) {
    sim::ReplenishBlood& bottle = frame.Get<sim::ReplenishBlood>(c.Entity);
    bottle.LastUseTick = frame.Number();
    bottle.IsInterrupted = false;
    c.Fsm->Duration = 0;
    c.Fsm->State = CombatState::ReplenishBlood;
    c.Weapon->AimTime = 0;
    SdReplenishBloodEvent::ExecuteEvent(frame, c.Entity, ReplenishBloodState::Start);
    return CombatState::ReplenishBlood;
}

bool ReplenishBloodEnd(Frame& frame, EntityHandle entity) {
    SdReplenishBloodEvent::ExecuteEvent(frame, entity, ReplenishBloodState::End);
    return true;
}

CombatState Deal(Frame& frame, const CombatCharacter& c) {
    ProfilerScope scope("ComBatFsmReplenishBloodState Deal");
    c.Weapon->ReloadTime = 0;
    if (c.HasCommand && KnapsackSystem::CheckAndUseTacticalProp(frame, c.Entity)) {
        ReplenishBloodEnd(frame, c.Entity);
        const TacticalPropData& prop = TacticalPropConfig::GetData(c.Knapsack->TacId);
        int32_t duration = KnapsackSystem::UseTacticalProp(frame, c.Entity);
        if (!prop.NeedInThrow) return CombatFsmIdle::CheckAndInIdle(frame, c);
        c.Fsm->Duration = duration;
        return CombatState::Throwing;
    }
    if (CombatFsmThrowing::CheckInThrowing(frame, c)) {
        ReplenishBloodEnd(frame, c.Entity);
        return CombatFsmThrowing::ToThrowing(frame, c);
    }
    if (ComBatFsmSwitch::CheckAndSwitchWeapon(frame, c)) {
        ReplenishBloodEnd(frame, c.Entity);
        return ComBatFsmSwitch::ChangeToSwitch(frame, c);
    }
    if (InputSystem::IsGiven(c.Avatar->Act) ||
        ForbiddenSystem::CheckForbiddenAction(frame, c.Entity, ForbiddenType::ReplenishBlood))
        return EndAndInIdle(frame, c);
    ++c.Fsm->Duration;
    if (c.Fsm->Duration % DamageableConfig::BloodHealthTime1 == 0 && !ReplenishBlood(frame, c.Entity))
        return EndAndInIdle(frame, c);
    return CheckOutReplenishBlood(frame, c) ? EndAndInIdle(frame, c) : CombatState::ReplenishBlood;
}

bool ReplenishBlood(Frame& frame, EntityHandle entity) {
    const Damageable& d = frame.Get<Damageable>(entity);
    sim::ReplenishBlood& bottle = frame.Get<sim::ReplenishBlood>(entity);
    int32_t perMille = AvatarFilterConfig::GetVal(frame, entity, DamageableConfig::GetData(d.Id).BloodHealthSingleVal,
                                                  AvatarPropertyType::BloodUnitValue);
    int32_t total = d.MaxHealth + d.MaxReplyHealth;
    int32_t val = CombatFilterUtils::GetValueByFormula(total, 0, perMille - 1000, 0);
    val = std::min({val, total - d.Health - d.ReplyHealth, bottle.BloodVolume});
    if (val <= 0) return false;
    int32_t health = std::clamp(d.MaxHealth - d.Health, 0, val);
    if (health > 0) Recover(frame, entity, health, RecoverType::Health);
    int32_t reply = std::clamp(d.MaxReplyHealth - d.ReplyHealth, 0, val - health);
    if (reply > 0) {
        const int32_t before = d.ReplyHealth;
        Recover(frame, entity, reply, RecoverType::ReplyHealth);
        KdaRecordSystem::AddTreatVal(frame, entity, d.ReplyHealth - before); // Health is counted by ReceiveRecover
    }
    if (reply > 0 || health > 0) SdReplenishBloodEvent::ExecuteEvent(frame, entity, ReplenishBloodState::Success);
    bottle.BloodVolume -= health + reply;
    return bottle.BloodVolume != 0;
}

bool CheckOutReplenishBlood(Frame& frame, const CombatCharacter& c) {
    const sim::ReplenishBlood* bottle = frame.TryGet<sim::ReplenishBlood>(c.Entity);
    const Damageable& d = *c.Damageable;
    return !bottle || bottle->BloodVolume == 0 || bottle->IsInterrupted ||
           c.Fsm->State != CombatState::ReplenishBlood ||
           (d.Health >= d.MaxHealth && d.ReplyHealth >= d.MaxReplyHealth) ||
           ForbiddenSystem::CheckForbiddenAction(frame, c.Entity, ForbiddenType::ReplenishBlood) ||
           (c.HasCommand && CommandReplenishBlood::Check(frame, c.Entity));
}

} // namespace sim::ComBatFsmReplenishBlood
