#include <algorithm>

#include "sim/actors/forbidden_system.h"
#include "sim/combat/ability_utils.h"
#include "sim/combat/combat_fsm_utils.h"
#include "sim/commands/spell.h"
#include "sim/graphs/sd_events.h"
#include "sim/model/ability.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/kda.h"
#include "sim/model/systems.h"
#include "sim/model/weapon.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/condition_config.h"
#include "sim/tables/indicator_config.h"
#include "sim/tables/prototype_config.h"

namespace sim::AbilityMainSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    AbilityContainer* Ability;
    CombatFsm* Fsm;
};

// Corrects the direction of a cast. Returns false if the ability can't be cast there.
bool Aim(Frame& frame, EntityHandle entity, const AbilityData& data, FixedVector2& direction) {
    if (data.IndicatorID > 0) {
        const IndicatorData& indicator = IndicatorConfig::GetIndicatorDataById(data.IndicatorID);
        AimResult aim = ConditionConfig::GetConditionV2(frame, entity, data.ConditionId, direction,
                                                        indicator.GetCastRange(frame, entity),
                                                        indicator.LocusCheckType == LocusCheckType::Throw);
        if (!aim.CanUse) return false;
        direction = aim.Direction;
    }
    if (data.Directional) {
        if (direction == FixedVector2()) direction = TransformUtils::Forward(frame, entity);
        direction = direction.Normalized();
    }
    return true;
}

void StartCast(Frame& frame, EntityHandle entity, AbilityContainer& a) {
    const AbilityData& data = AbilityConfig::GetAbilityDataById(a.Id);
    a.HasCommand = false;
    FixedVector2 direction = a.CommandDirection;
    if (!Aim(frame, entity, data, direction)) return;
    a.CanSpell = false;
    a.Direction = a.LastSpellDirection = direction;
    a.Spelling = true;
    a.LastSpellRange = a.CurrRange;
    if (data.NeedRotation && direction != FixedVector2()) TransformUtils::Rotation(frame, entity, direction);
    AbilityUtils::SignSpellStartTick(frame, entity);
    if (a.CurLayer > 0 && data.NeedConsumeLayer) AbilityUtils::ModifyLayer(frame, entity, a, -1, false);
    if (WeaponContainer* weapons = frame.TryGet<WeaponContainer>(entity))
        weapons->LastAttackDirection = weapons->LastAimDirection = {};
    frame.Events.OnAbility(entity, a.Id);
    SdAbilityStartEvent::ExecuteEvent(frame, entity);
    if (KdaRecord* record = frame.TryGet<KdaRecord>(entity)) ++record->CurrData.AbilityUseNum;
}

void EndCast(Frame& frame, EntityHandle entity, AbilityContainer& a, bool isInterrupt) {
    a.Spelling = false;
    AbilityUtils::UpdateCurrRange(frame, entity, 0);
    SdAbilityEndEvent::ExecuteEvent(frame, entity, isInterrupt);
}

void RunCast(Frame& frame, const Filter& filter) {
    AbilityContainer& a = *filter.Ability;
    if (a.Interrupt || filter.Fsm->State == CombatState::Death ||
        ForbiddenSystem::CheckForbiddenAction(frame, filter.Entity, ForbiddenType::ActiveSkills)) {
        a.Interrupt = false;
        return EndCast(frame, filter.Entity, a, true);
    }
    const AbilityData& data = AbilityConfig::GetAbilityDataById(a.Id);
    int32_t t = frame.Number() - a.StartTick;
    int32_t actEnd = data.BeforeActTick + std::max(1, data.ActTick), end = actEnd + std::max(1, data.AfterActTick);
    if (t >= end) {
        a.Spelling = false;
        return;
    }
    if (data.BeforeActTick <= t && t < actEnd)
        SdAbilityUpdateEvent::ExecuteEvent(frame, filter.Entity, t == data.BeforeActTick);
    if (t == actEnd) EntityCommandBufferSystem::PushEvent<EventAbilityEnd>(frame, filter.Entity, 0);
    if (t == end - 1) EndCast(frame, filter.Entity, a, false);
}

// Accepts the command to cast an ability, and runs the phases of the cast.
class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("AbilityMainSystem") {}

    void Update(Frame& frame, Filter& filter) override {
        AbilityContainer& a = *filter.Ability;
        EntityHandle entity = filter.Entity;
        if (a.NextId != 0 && filter.Fsm->State != CombatState::Spell)
            AbilityUtils::ChangeAbility(frame, entity, a.NextId, a.NextIEnterCd, a.NextWithFilter);
        if (a.Id == 0 || CombatFsmUtils::IsDeath(frame, entity)) return;
        if (a.LayerChange) {
            a.LayerChange = false;
            SdAbilityLayerChangeEvent::ExecuteEvent(frame, entity);
        }
        // The aim was cancelled. The command to cast may arrive a little after the stick was released, so wait before
        // resetting.
        if (a.AimTime > 0 && !a.InPreSpell && !a.Spelling &&
            frame.Number() - a.LastOutPreTick > PrototypeConfig::GetDelayChangeFsm())
            AbilityUtils::UpdateCurrRange(frame, entity, 0);
        if (a.CanSpell && !a.HasCommand)
            if (const CommandSpell* command = CommandSpell::Check(frame, entity)) {
                a.HasCommand = true;
                a.CommandDirection = command->Direction;
            }
        if (a.CanSpell && a.HasCommand) StartCast(frame, entity, a);
        if (a.Spelling) RunCast(frame, filter);
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }
} // namespace sim::AbilityMainSystem
