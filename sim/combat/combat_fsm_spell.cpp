#include "sim/actors/forbidden_system.h"
#include "sim/combat/ability_thread_system.h"
#include "sim/combat/ability_utils.h"
#include "sim/combat/combat_fsm_pre_spell.h"
#include "sim/combat/combat_fsm_states.h"
#include "sim/model/ability.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"
#include "sim/model/input_link.h"
#include "sim/tables/ability_config.h"

// Combat states PreSpell and Spell. The ability systems decide when they begin and end.
namespace sim {
namespace {

void EndHealing(Frame& frame, const CombatCharacter& c) {
    if (c.Fsm->State == CombatState::ReplenishBlood) ComBatFsmReplenishBlood::ReplenishBloodEnd(frame, c.Entity);
}

} // namespace

namespace CombatFsmSpell {

CombatState ToSpellState(Frame& frame, const CombatCharacter& c) {
    CombatState state = c.Fsm->State;
    if (!c.Ability->Spelling || state == CombatState::Fall || state == CombatState::Death ||
        state == CombatState::Ghost)
        return state;
    EndHealing(frame, c);
    return CombatState::Spell;
}

CombatState Deal(Frame& frame, const CombatCharacter& c) {
    return c.Ability->Spelling ? CombatState::Spell : CombatFsmIdle::CheckAndInIdle(frame, c);
}

} // namespace CombatFsmSpell

namespace CombatFsmPreSpell {

bool CheckPreSpell(ThreadFrameView frame, EntityHandle entity) {
    const InputLink* link = frame->TryGet<InputLink>(entity);
    if (!link || link->Type != InputType::Ability || !link->Player.IsValid()) return false;
    const AbilityContainer* ability = frame->TryGet<AbilityContainer>(entity);
    return ability && !ForbiddenSystem::CheckForbiddenAction(frame, entity, ForbiddenType::ActiveSkills) &&
           AbilityConfig::GetAbilityDataById(ability->Id).canInPreSpell &&
           AbilityThreadSystem::CheckSpell(frame, entity);
}

CombatState ToPreSpellState(Frame& frame, const CombatCharacter& c) {
    CombatState state = c.Fsm->State;
    if (!c.Ability->InPreSpell || state == CombatState::Fall || state == CombatState::Death ||
        state == CombatState::Ghost)
        return state;
    EndHealing(frame, c);
    if (state != CombatState::PreSpell) c.Fsm->Duration = 0;
    return CombatState::PreSpell;
}

CombatState Deal(Frame& frame, const CombatCharacter& c) {
    ProfilerScope scope("CombatFsmPreSpell Deal");
    if (!c.Ability->InPreSpell) return CombatFsmIdle::CheckAndInIdle(frame, c);
    AbilityUtils::UpdateCurrRange(frame, c.Entity, ++c.Fsm->Duration);
    c.Ability->LastSpellDirection = c.Avatar->Act;
    c.Ability->LastSpellRange = c.Ability->CurrRange;
    c.Ability->LastOutPreTick = frame.Number();
    return CombatState::PreSpell;
}

} // namespace CombatFsmPreSpell
} // namespace sim
