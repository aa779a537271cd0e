#include "sim/actors/knapsack_system.h"
#include "sim/combat/combat_fsm_states.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/knapsack.h"
#include "sim/model/weapon.h"
#include "sim/tables/tactical_prop_config.h"

namespace sim::CombatFsmIdle {
namespace {

// States that may follow the given one, in order of priority.
std::initializer_list<FollowUp> FollowUps(CombatState left) {
    using enum FollowUp;
    static constexpr std::initializer_list<FollowUp> None{}, AfterAim{Attack}, AfterAttack{Aim, Reload},
        AfterReload{Aim, Attack, Throwing, Switch, ReplenishBlood}, AfterThrowing{Switch, Reload, ReplenishBlood},
        AfterReplenishBlood{Aim, Attack, Throwing, Switch, Reload}, AfterOthers{Aim, Attack};
    switch (left) {
    case CombatState::Aim:
        return AfterAim;
    case CombatState::Attack:
        return AfterAttack;
    case CombatState::Reload:
        return AfterReload;
    case CombatState::Throwing:
        return AfterThrowing;
    case CombatState::ReplenishBlood:
        return AfterReplenishBlood;
    case CombatState::Switch:
    case CombatState::Pick:
    case CombatState::Spell:
    case CombatState::PreSpell:
        return AfterOthers;
    default:
        return None;
    }
}

} // namespace

bool Follow(Frame& frame, const CombatCharacter& c, std::initializer_list<FollowUp> states, CombatState& entered) {
    for (FollowUp next : states) switch (next) {
        case FollowUp::Aim:
            if (CombatFsmAim::CheckAim(frame, c)) return entered = CombatFsmAim::InAim(frame, c), true;
            break;
        case FollowUp::Attack:
            if (CombatFsmAttack::CheckInAttack(frame, c)) return entered = CombatFsmAttack::InAttack(frame, c), true;
            break;
        case FollowUp::Reload:
        case FollowUp::ReloadByCommand:
            if (CombatFsmReload::CheckAndReloadBullet(frame, c, next == FollowUp::Reload))
                return entered = CombatFsmReload::ChangeToReload(frame, c), true;
            break;
        case FollowUp::Throwing:
            if (CombatFsmThrowing::CheckInThrowing(frame, c))
                return entered = CombatFsmThrowing::ToThrowing(frame, c), true;
            break;
        case FollowUp::Switch:
            if (ComBatFsmSwitch::CheckAndSwitchWeapon(frame, c))
                return entered = ComBatFsmSwitch::ChangeToSwitch(frame, c), true;
            break;
        case FollowUp::ReplenishBlood:
            if (ComBatFsmReplenishBlood::CheckReplenishBlood(frame, c))
                return entered = ComBatFsmReplenishBlood::ToReplenishBlood(frame, c), true;
            break;
        }
    return false;
}

CombatState Deal(Frame& frame, const CombatCharacter& c) {
    ProfilerScope scope("CombatFsmIdleState Deal");
    ++c.Fsm->Duration;
    CombatState next;
    if (Follow(frame, c, {FollowUp::ReplenishBlood, FollowUp::Switch, FollowUp::Throwing, FollowUp::Reload}, next))
        return next;
    if (c.HasCommand && KnapsackSystem::CheckAndUseTacticalProp(frame, c.Entity)) {
        const TacticalPropData& prop = TacticalPropConfig::GetData(c.Knapsack->TacId);
        int32_t duration = KnapsackSystem::UseTacticalProp(frame, c.Entity);
        if (prop.NeedInThrow) {
            c.Fsm->Duration = duration;
            return CombatState::Throwing;
        }
    }
    if (Follow(frame, c, {FollowUp::Aim, FollowUp::Attack}, next)) return next;
    return CombatState::Idle;
}

CombatState CheckAndInIdle(Frame& frame, const CombatCharacter& c) {
    if (c.Fsm->State == CombatState::Idle) return CombatState::Idle;
    CombatState next;
    if (Follow(frame, c, FollowUps(c.Fsm->State), next)) return next;
    c.Fsm->Duration = 0;
    c.Weapon->AimTime = 0;
    return c.Fsm->State = CombatState::Idle;
}

} // namespace sim::CombatFsmIdle
