#include "sim/actors/forbidden_system.h"
#include "sim/actors/knapsack_system.h"
#include "sim/combat/combat_fsm_states.h"
#include "sim/match/avatar_ex.h"
#include "sim/model/ability.h"
#include "sim/model/avatar_state.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/frame.h"
#include "sim/model/input_link.h"
#include "sim/model/knapsack.h"
#include "sim/model/weapon.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/tactical_prop_config.h"

namespace sim::CombatFsmThrowing {

bool CheckInThrowing(Frame& frame, const CombatCharacter& c) {
    return c.Link->Type == InputType::Prop && c.Link->Player.IsValid() && c.Knapsack->TacId != 0 &&
           c.Knapsack->TacVal > 0 && TacticalPropConfig::GetData(c.Knapsack->TacId).NeedInThrow &&
           !ForbiddenSystem::CheckForbiddenAction(frame, c.Entity, ForbiddenType::UseTacticalProp);
}

CombatState ToThrowing(Frame& frame, const CombatCharacter& c) {
    if (ForbiddenSystem::CheckForbiddenAction(frame, c.Entity, ForbiddenType::UseTacticalProp)) return c.Fsm->State;
    if (c.Fsm->State != CombatState::Throwing) {
        c.Fsm->LastState = c.Fsm->State;
        c.Fsm->State = CombatState::Throwing;
        c.Fsm->Duration = 0;
        c.Weapon->AimTime = 0;
    }
    return CombatState::Throwing;
}

CombatState Deal(Frame& frame, const CombatCharacter& c) {
    ProfilerScope scope("ComBatFsmSwitchState Deal");
    if (c.HasCommand && KnapsackSystem::CheckAndUseTacticalProp(frame, c.Entity))
        c.Fsm->Duration = KnapsackSystem::UseTacticalProp(frame, c.Entity);
    if (c.Fsm->Duration == 0) {
        const Input* input = AvatarEx::GetPLayerInput(frame, c.Entity, c.Link);
        AvatarTacticalProp* prop = frame.TryGet<AvatarTacticalProp>(c.Entity);
        if (input && prop) prop->LastThrowingV2 = input->ADirection;
    }
    if (CheckInThrowing(frame, c)) return CombatState::Throwing;
    int32_t& left = c.Fsm->Duration;
    if (left == 0) left = PrototypeConfig::GetDelayChangeFsm();
    if (left > 0) --left;
    return left == 0 ? LeaveThrowing(frame, c) : CombatState::Throwing;
}

CombatState LeaveThrowing(Frame& frame, const CombatCharacter& c) {
    if (c.Fsm->State != CombatState::Throwing) return c.Fsm->State;
    c.Fsm->Duration = 0;
    c.Fsm->LastState = CombatState::Throwing;
    if (AvatarTacticalProp* prop = frame.TryGet<AvatarTacticalProp>(c.Entity)) prop->LastThrowingV2 = {};
    return CombatFsmIdle::CheckAndInIdle(frame, c);
}

CombatState ToTacState(Frame& frame, const CombatCharacter& c) {
    const CombatState state = c.Fsm->State;
    if (!c.HasCommand || state == CombatState::Fall || state == CombatState::Death || state == CombatState::Ghost ||
        !KnapsackSystem::CheckAndUseTacticalProp(frame, c.Entity))
        return state;
    // Read first, since using the prop may empty the slot.
    const TacticalPropData& prop = TacticalPropConfig::GetData(c.Knapsack->TacId);
    int32_t duration = KnapsackSystem::UseTacticalProp(frame, c.Entity);
    if (state == CombatState::ReplenishBlood) {
        if (prop.NeedInThrow)
            ComBatFsmReplenishBlood::ReplenishBloodEnd(frame, c.Entity);
        else if (ReplenishBlood* bottle = frame.TryGet<ReplenishBlood>(c.Entity))
            bottle->IsInterrupted = true;
    }
    if (!prop.NeedInThrow) return state;
    // Spelling is false if the cast has ended in this tick.
    if (state == CombatState::Spell && c.Ability->Spelling) c.Ability->Interrupt = true;
    c.Fsm->Duration = duration;
    return CombatState::Throwing;
}

} // namespace sim::CombatFsmThrowing
