#include "sim/combat/ability_utils.h"

#include <algorithm>

#include "sim/graphs/sd_events.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/ability.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/avatar_filter_config.h"

namespace sim::AbilityUtils {

void ChangeAbility(Frame& frame, EntityHandle entity, int32_t abilityId, bool enterCd, bool withFilter) {
    AbilityContainer* a = frame.TryGet<AbilityContainer>(entity);
    if (!a || abilityId == 0 || abilityId == a->Id) return;
    const CombatFsm* fsm = frame.TryGet<CombatFsm>(entity);
    if (!fsm || fsm->State == CombatState::Spell) {
        a->NextId = abilityId;
        a->NextIEnterCd = enterCd;
        a->NextWithFilter = withFilter;
        return;
    }
    const AbilityData& data = AbilityConfig::GetAbilityDataById(abilityId);
    int32_t now = frame.Number();
    a->Spelling = false; // a running cast ends without an event
    if (a->GraphInstId != 0) StateDevSystem::RemoveStateDevByInstId(frame, entity, a->GraphInstId);
    a->GraphInstId = a->StartTick = 0;
    a->LastSpellRange = 0;
    a->LastSpellDirection = {};
    a->InitTick = now;

    a->Id = abilityId;
    a->Cooldown = data.Cooldown;
    a->MaxLayer = data.MaxLayer;
    a->Range = data.Range;
    if (withFilter) AvatarFilterConfig::UpdateAllFilter(frame, entity); // may change Cooldown, MaxLayer and Range
    a->CurrRange = a->Range;
    a->CurLayer = std::max(0, std::min(a->CurLayer, a->MaxLayer));
    a->StartCoolDownTick = enterCd ? now : now - GetCd(a->MaxLayer, a->Cooldown);
    a->InCoolDown = true;
    SdAbilityEnterCDEvent::ExecuteEvent(frame, entity);
    if (data.GraphId != 0 && frame.Has<StateDevContainer>(entity))
        a->GraphInstId = StateDevSystem::AddStateDev(frame, entity, data.GraphId, 0);
    EntityCommandBufferSystem::PushEvent<EventChangeAbility>(frame, entity, abilityId);
    a->NextId = 0;
    a->NextIEnterCd = a->NextWithFilter = false;
}

int32_t GetCd(int32_t maxLayer, int32_t cd) { return AbilityConfig::GetCd(maxLayer, cd); }
int32_t GetAbilityCd(ThreadFrameView frame, EntityHandle entity) {
    const AbilityContainer* a = frame->TryGet<AbilityContainer>(entity);
    return a ? GetCd(a->MaxLayer, a->Cooldown) : 0;
}

void SignSpellStartTick(Frame& frame, EntityHandle entity) {
    AbilityContainer* a = frame.TryGet<AbilityContainer>(entity);
    if (!a) return;
    a->StartTick = frame.Number();
    a->InCoolDown = GetCd(a->MaxLayer, a->Cooldown) == 0;
}

void SignSpellStartCoolDownTick(Frame& frame, EntityHandle entity, int32_t val) {
    AbilityContainer* a = frame.TryGet<AbilityContainer>(entity);
    if (!a) return;
    a->StartCoolDownTick = frame.Number() + val;
    a->InCoolDown = true;
    SdAbilityEnterCDEvent::ExecuteEvent(frame, entity);
}

void ChangeStartCoolDownTick(Frame& frame, EntityHandle entity, int32_t val) {
    AbilityContainer* a = frame.TryGet<AbilityContainer>(entity);
    if (a && a->InCoolDown) a->StartCoolDownTick = std::min(a->StartCoolDownTick - val, frame.Number());
}

void ChangeLayerTick(Frame& frame, EntityHandle entity, int32_t val) {
    if (AbilityContainer* a = frame.TryGet<AbilityContainer>(entity))
        a->LastModifyLayerTick = std::min(a->LastModifyLayerTick - val, frame.Number());
}

void ModifyLayer(ThreadFrameView frame, EntityHandle, AbilityContainer& a, int32_t layer, bool isModifyTick) {
    int32_t result = a.CurLayer + layer;
    if (layer == 0 || (layer < 0 && result < 0) || (layer > 0 && result > a.MaxLayer)) return;
    // Using a layer when all are charged starts the recharge time.
    if (isModifyTick || a.CurLayer == a.MaxLayer) a.LastModifyLayerTick = frame->Number();
    a.CurLayer = result;
    a.LayerChange = true;
}

void SetLayer(Frame& frame, EntityHandle entity, AbilityContainer& a, int32_t layer, bool isModifyTick) {
    if (layer < 0 || layer > a.MaxLayer) return;
    if (isModifyTick) a.LastModifyLayerTick = frame.Number();
    if (std::exchange(a.CurLayer, layer) != layer) SdAbilityLayerChangeEvent::ExecuteEvent(frame, entity);
}

void UpdateCurrRange(Frame& frame, EntityHandle entity, int32_t tick) {
    AbilityContainer* a = frame.TryGet<AbilityContainer>(entity);
    if (!a || a->Id == 0) return;
    const AbilityData& data = AbilityConfig::GetAbilityDataById(a->Id);
    a->AimTime = tick;
    a->CurrRange = a->Range + Min(data.GrowRange * tick, data.MaxExtraRange);
}

FixedNum CurrRange(ThreadFrameView frame, EntityHandle entity) {
    const AbilityContainer* a = frame->TryGet<AbilityContainer>(entity);
    return a ? a->CurrRange : FixedNum();
}

} // namespace sim::AbilityUtils
