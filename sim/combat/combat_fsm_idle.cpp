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

std::optional<CombatState> Follow(Frame& frame, const CombatCharacter& c, std::initializer_list<FollowUp> states) {
    for (FollowUp next : states) switch (next) {
        case FollowUp::Aim:
            if (CombatFsmAim::CheckAim(frame, c)) return CombatFsmAim::InAim(frame, c);
            break;
        case FollowUp::Attack:
            if (CombatFsmAttack::CheckInAttack(frame, c)) return CombatFsmAttack::InAttack(frame, c);
            break;
        case FollowUp::Reload:
        case FollowUp::ReloadByCommand:
            if (CombatFsmReload::CheckAndReloadBullet(frame, c, next == FollowUp::Reload))
                return CombatFsmReload::ChangeToReload(frame, c);
            break;
        case FollowUp::Throwing:
            if (CombatFsmThrowing::CheckInThrowing(frame, c)) return CombatFsmThrowing::ToThrowing(frame, c);
            break;
        case FollowUp::Switch:
            if (ComBatFsmSwitch::CheckAndSwitchWeapon(frame, c)) return ComBatFsmSwitch::ChangeToSwitch(frame, c);
            break;
        case FollowUp::ReplenishBlood:
            if (ComBatFsmReplenishBlood::CheckReplenishBlood(frame, c))
                return ComBatFsmReplenishBlood::ToReplenishBlood(frame, c);
            break;
        }
    return std::nullopt;
}

CombatState Deal(Frame& frame, const CombatCharacter& c) {
    ProfilerScope scope("CombatFsmIdleState Deal");
    ++c.Fsm->Duration;
    using enum FollowUp;
    if (const auto next = Follow(frame, c, {ReplenishBlood, Switch, Throwing, Reload})) return *next;
    if (c.HasCommand && KnapsackSystem::CheckAndUseTacticalProp(frame, c.Entity)) {
        const TacticalPropData& prop = TacticalPropConfig::GetData(c.Knapsack->TacId);
        int32_t duration = KnapsackSystem::UseTacticalProp(frame, c.Entity);
        if (prop.NeedInThrow) {
            c.Fsm->Duration = duration;
            return CombatState::Throwing;
        }
    }
    if (const auto next = Follow(frame, c, {Aim, Attack})) return *next;
    return CombatState::Idle;
}

CombatState CheckAndInIdle(Frame& frame, const CombatCharacter& c) {
    if (c.Fsm->State == CombatState::Idle) return CombatState::Idle;
    if (const auto next = Follow(frame, c, FollowUps(c.Fsm->State))) return *next;
    c.Fsm->Duration = 0;
    c.Weapon->AimTime = 0;
    return c.Fsm->State = CombatState::Idle;
}

} // namespace sim::CombatFsmIdle
