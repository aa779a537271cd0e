#include "sim/combat/filter_utils.h"

#include "sim/combat/filter_system.h"
#include "sim/model/damageable.h"
#include "sim/model/filter.h"
#include "sim/model/frame.h"
#include "sim/model/harm.h"
#include "sim/model/knapsack.h"
#include "sim/model/weapon.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/avatar_filter_config.h"
#include "sim/tables/harm_filter_config.h"
#include "sim/tables/pick_cost_filter_config.h"
#include "sim/tables/recover_filter_config.h"
#include "sim/tables/tac_filter_config.h"
#include "sim/tables/weapon_filter_config.h"

namespace sim {
namespace {

using Held = FrameDictionaryRef<int32_t, int32_t>;

void ChangeCount(Frame& frame, Held held, int32_t id, bool isAdd) {
    FrameDictionary<int32_t, int32_t> counts = frame.Resolve(held);
    int32_t* count = counts.TryGet(id);
    if (isAdd) {
        if (count)
            ++*count;
        else
            counts.Add(id, 1);
    } else if (count && --*count < 1) {
        counts.Remove(id);
    }
}

// Sum of the entity's modifiers of one kind; empty without a FilterContainer.
template <class Filter, class Applies>
FilterTerms Sum(ThreadFrameView frame, EntityHandle entity, Held FilterContainer::* held,
                const Filter& (*find)(int32_t id), const Applies& applies) {
    FilterTerms terms;
    if (const FilterContainer* container = frame->TryGet<FilterContainer>(entity))
        for (auto [id, count] : frame->Resolve(container->*held))
            if (count > 0)
                if (const Filter& filter = find(id); applies(filter)) terms.Add(filter, count);
    return terms;
}

template <class Filter, class Info>
bool Concerns(const Filter& filter, const Info& info, UseState state) {
    return (filter.State == UseState::Any || filter.State == state) &&
           (filter.Source == decltype(filter.Source)::Any || filter.Source == info.Source);
}

} // namespace

namespace FilterUtils {

HarmInfo ExecuteHarmFilter(ThreadFrameView frame, EntityHandle entity, const HarmInfo& harmInfo, UseState state) {
    if (!frame->Has<FilterContainer>(entity)) return harmInfo;
    // Distance limits only apply to damage received from an existing source.
    bool isNear = state == UseState::Receive && frame->Exists(harmInfo.SourceEntity);
    FixedNum distance;
    if (isNear)
        distance = (TransformUtils::Position(frame, entity) - TransformUtils::Position(frame, harmInfo.SourceEntity))
                       .XZ()
                       .SqrLength();
    FilterTerms terms = Sum(frame, entity, &FilterContainer::HarmFilterDict, &HarmFilterConfig::GetFilter,
                            [&](const HarmFilter& filter) {
                                if (!Concerns(filter, harmInfo, state)) return false;
                                return !isNear || filter.MaxDistance <= 0 ||
                                       (filter.MinDistance * filter.MinDistance <= distance &&
                                        distance <= filter.MaxDistance * filter.MaxDistance);
                            });
    HarmInfo result = harmInfo;
    result.Val = std::max(1, terms.Apply(harmInfo.Val));
    return result;
}

RecoverInfo ExecuteRecoverFilter(ThreadFrameView frame, EntityHandle entity, const RecoverInfo& recoverInfo,
                                 UseState state) {
    FilterTerms terms = Sum(frame, entity, &FilterContainer::RecoverFilterDict, &RecoverFilterConfig::GetFilter,
                            [&](const RecoverFilter& filter) {
                                return filter.Type == recoverInfo.Type && Concerns(filter, recoverInfo, state);
                            });
    RecoverInfo result = recoverInfo;
    result.Val = terms.Apply(recoverInfo.Val);
    return result;
}

int32_t ExecutePickCostFilter(ThreadFrameView frame, EntityHandle entity, int32_t cost) {
    return Sum(frame, entity, &FilterContainer::PickCostFilterDict, &PickCostFilterConfig::GetFilter,
               [](const PickCostFilter&) { return true; })
        .Apply(cost);
}

void ChangeHarmFilter(Frame& frame, FilterContainer& container, int32_t id, bool isAdd) {
    ChangeCount(frame, container.HarmFilterDict, id, isAdd);
}
void ChangeRecoverFilter(Frame& frame, FilterContainer& container, int32_t id, bool isAdd) {
    ChangeCount(frame, container.RecoverFilterDict, id, isAdd);
}
void ChangePickCostFilter(Frame& frame, FilterContainer& container, int32_t id, bool isAdd) {
    ChangeCount(frame, container.PickCostFilterDict, id, isAdd);
}
void ChangeAvatarFilter(Frame& frame, EntityHandle entity, FilterContainer& container, int32_t id, bool isAdd) {
    ChangeCount(frame, container.AvatarFilterDict, id, isAdd);
    UpdateAvatarWithChangeFilter(frame, entity, id);
}
void ChangeWeaponFilter(Frame& frame, EntityHandle entity, FilterContainer& container, int32_t id, bool isAdd) {
    ChangeCount(frame, container.WeaponFilterDict, id, isAdd);
    UpdateWeaponsWithChangeFilter(frame, entity, id);
}

void UpdateAvatarWithChangeFilter(ThreadFrameView frame, EntityHandle entity, int32_t id) {
    AvatarFilterConfig::UpdateFilter(frame, entity, AvatarFilterConfig::GetFilter(id).Type);
}

void UpdateWeaponsWithChangeFilter(ThreadFrameView frame, EntityHandle entity, int32_t id) {
    WeaponPropertyType type = WeaponFilterConfig::GetFilter(id).Type;
    WeaponContainer* weapons = frame->TryGet<WeaponContainer>(entity);
    if (!weapons) return;
    for (WeaponInst* weapon : {&weapons->Default, &weapons->First, &weapons->Second})
        WeaponFilterConfig::UpdateFilter(frame, entity, *weapon, type);
}

// Without a FilterContainer, the weapon gets the values of its table.
void UpdateWeaponWithFilter(ThreadFrameView frame, EntityHandle entity, WeaponInst& weapon) {
    WeaponFilterConfig::UpdateAllFilter(frame, entity, weapon);
}

void UpdateWeaponAllFilter(ThreadFrameView frame, EntityHandle entity) {
    WeaponContainer* weapons = frame->TryGet<WeaponContainer>(entity);
    if (!weapons || !frame->Has<FilterContainer>(entity)) return;
    for (WeaponInst* weapon : {&weapons->Default, &weapons->First, &weapons->Second})
        UpdateWeaponWithFilter(frame, entity, *weapon);
}

int32_t GetMaxBloodBottleVal(ThreadFrameView frame, EntityHandle entity) {
    const ReplenishBlood* bottle = frame->TryGet<ReplenishBlood>(entity);
    return bottle ? bottle->BloodMaxVal : 0;
}

} // namespace FilterUtils

void FilterSystem::ChangeSdVarFilter(Frame& frame, FilterContainer& container, int32_t id, bool isAdd) {
    ChangeCount(frame, container.SdVarFilterDict, id, isAdd);
}
void FilterSystem::ChangeTacFilter(Frame& frame, EntityHandle entity, FilterContainer& container, int32_t id,
                                   bool isAdd) {
    ChangeCount(frame, container.TacFilterDict, id, isAdd);
    if (frame.Has<Knapsack>(entity)) TacFilterConfig::UpdateAllFilter(frame, entity);
}

} // namespace sim
