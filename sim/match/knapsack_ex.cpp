#include "sim/match/knapsack_ex.h"

#include "sim/actors/knapsack_utils.h"
#include "sim/combat/filter_utils.h"
#include "sim/match/ability_ex.h"
#include "sim/match/weapon_ex.h"
#include "sim/model/damageable.h"
#include "sim/model/frame.h"
#include "sim/model/knapsack.h"
#include "sim/model/prop.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/tactical_prop_config.h"

namespace sim::KnapsackEx {
namespace {

const TacticalPropData* HeldProp(ThreadFrameView frame, EntityHandle entity) {
    const Knapsack* knapsack = frame->TryGet<Knapsack>(entity);
    return knapsack && knapsack->TacId != 0 ? &TacticalPropConfig::GetData(knapsack->TacId) : nullptr;
}

} // namespace

int32_t GetPropCount(ThreadFrameView frame, EntityHandle entity, PropType propType, int32_t propId) {
    const Knapsack* knapsack = frame->TryGet<Knapsack>(entity);
    if (!knapsack) return 0;
    switch (propType) {
    case PropType::Weapon:
        return WeaponEx::GetWeaponCount(frame, entity);
    case PropType::Tactical:
        return propId != knapsack->TacId;
    case PropType::BulletBag:
        return knapsack->BulletBagVal;
    case PropType::BloodBottleVolume: {
        const ReplenishBlood* bottle = frame->TryGet<ReplenishBlood>(entity);
        return bottle ? bottle->BloodVolume : 0;
    }
    case PropType::TacVolume:
        return knapsack->TacVal;
    case PropType::Any:
        return 0;
    }
    throw common::ArgumentOutOfRangeError("propType");
}

FixedNum GetTacticalRange(ThreadFrameView frame, EntityHandle entity) {
    return HeldProp(frame, entity) ? frame->Get<Knapsack>(entity).ThrowDistance : 0;
}
bool CheckTacticalPos(ThreadFrameView frame, EntityHandle entity, FixedVector3 position) {
    const TacticalPropData* prop = HeldProp(frame, entity);
    return prop && AbilityEx::CheckAimPos(frame, entity, position, prop->ConditionId, GetTacticalRange(frame, entity),
                                          prop->IsThrow);
}
bool CheckTacticalPropID(ThreadFrameView frame, EntityHandle entity, int32_t value) {
    return KnapsackUtils::HasTac(frame, entity, value);
}

bool CheckPickProp(ThreadFrameView frame, EntityHandle entity, const PropInst& propInst, const PropData& propData) {
    auto held = [&](int32_t propId) { return GetPropCount(frame, entity, propData.PropType, propId); };
    switch (propData.PropType) {
    case PropType::Weapon:
        return WeaponEx::GetWeaponPickCount(frame, entity, propInst) > 0;
    case PropType::Tactical:
        return held(0) < 1 || (held(propInst.PropId) > 0 && propData.TopLimit > held(propInst.PropId));
    case PropType::BulletBag:
        return propData.TopLimit > held(0);
    case PropType::BloodBottleVolume:
        return FilterUtils::GetMaxBloodBottleVal(frame, entity) > held(0);
    case PropType::TacVolume: {
        const Knapsack* knapsack = frame->TryGet<Knapsack>(entity);
        return knapsack && knapsack->TacMaxVal > knapsack->TacVal;
    }
    case PropType::Any:
        break;
    }
    return false;
}

} // namespace sim::KnapsackEx
