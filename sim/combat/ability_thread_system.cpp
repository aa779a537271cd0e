#include "sim/combat/ability_thread_system.h"

#include "sim/actors/forbidden_system.h"
#include "sim/combat/ability_utils.h"
#include "sim/combat/combat_fsm_pre_spell.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/ability.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/entity_state.h"
#include "sim/model/systems.h"
#include "sim/tables/ability_config.h"

namespace sim::AbilityThreadSystem {
namespace {

constexpr int32_t TicksAfterChange = 4; // for which a new ability can't be cast yet

struct Filter {
    EntityHandle Entity;
    AbilityContainer* Ability;
};

class System : public SlicedFilterSystem<Filter> {
  public:
    System() : SlicedFilterSystem<Filter>("AbilityThreadSystem") {}
    int SlicesCount() const override { return 8; }

    void Update(ThreadFrameView frame, Filter& filter) override {
        AbilityContainer& a = *filter.Ability;
        if (a.Id == 0 || IsIn(frame, filter.Entity, CombatState::Death) || FrameExtensions::InEnd(frame)) return;
        if (a.CurLayer < a.MaxLayer && !a.IsCloseModifyLayer && frame->Number() - a.LastModifyLayerTick >= a.Cooldown)
            AbilityUtils::ModifyLayer(frame, filter.Entity, a, 1, true);
        a.CanSpell = AbilityThreadSystem::CheckSpell(frame, filter.Entity);
        a.InPreSpell = a.CanSpell && CombatFsmPreSpell::CheckPreSpell(frame, filter.Entity);
    }
};

} // namespace

bool CheckSpell(ThreadFrameView frame, EntityHandle entity) {
    const AbilityContainer* a = frame->TryGet<AbilityContainer>(entity);
    const CombatFsm* fsm = frame->TryGet<CombatFsm>(entity);
    if (!a || !fsm || a->Id == 0 || a->Spelling || !a->InCoolDown) return false;
    int32_t now = frame->Number();
    return now - a->StartCoolDownTick >= AbilityUtils::GetCd(a->MaxLayer, a->Cooldown) &&
           now - a->InitTick > TicksAfterChange && (a->MaxLayer < 1 || a->CurLayer > 0) &&
           AbilityConfig::GetAbilityDataById(a->Id).CanSpellState.Allows(fsm->State,
                                                                         fsm->State == CombatState::PreSpell) &&
           !ForbiddenSystem::CheckForbiddenAction(frame, entity, ForbiddenType::ActiveSkills);
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::AbilityThreadSystem
