#include "sim/tables/indicator_config.h"

#include "sim/model/ability.h"
#include "sim/model/avatar.h"
#include "sim/model/frame.h"
#include "sim/model/knapsack.h"
#include "sim/model/weapon.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/table_load.h"
#include "sim/tables/tactical_prop_config.h"
#include "sim/tables/weapon_config.h"

namespace sim {
namespace {

TableIndex<IndicatorData> s_indicatorDb;
TableStatics s_indicatorStatics(s_indicatorDb, IndicatorConfig::GOffset);

// The tactical prop in the entity's backpack; null: none.
const TacticalPropData* TacticalPropOf(ThreadFrameView f, EntityHandle entity) {
    const Knapsack* knapsack = f->TryGet<Knapsack>(entity);
    return knapsack && knapsack->TacId > 0 ? &TacticalPropConfig::GetData(knapsack->TacId) : nullptr;
}

} // namespace

TABLE_ASSET(IndicatorConfig)

void IndicatorConfig::InitConfig(FrameCore& f) {
    if (s_indicatorDb) return;
    auto table = FindInvariantTable<IndicatorConfig>(f, "IndicatorConfig");
    s_indicatorDb = BuildIndex(table, table->Indicators, &IndicatorData::Id);
    GOffset = table->GlobalOffset;
}

const IndicatorData& IndicatorConfig::GetIndicatorDataById(int32_t indicatorId) {
    return s_indicatorDb.Get(indicatorId, "IndicatorConfig__GetIndicatorDataById__NotFound__");
}

FixedNum IndicatorData::GetCastRange(ThreadFrameView f, EntityHandle entity) const {
    if (CastRangeType == CastRangeType::AbilityRange) return f->Get<AbilityContainer>(entity).CurrRange;
    const Knapsack* knapsack = f->TryGet<Knapsack>(entity);
    bool throws = CastRangeType == CastRangeType::ThrowDistance && knapsack && knapsack->TacId > 0;
    return throws ? knapsack->ThrowDistance : CastRange;
}

FixedNum IndicatorData::GetEffectRange(ThreadFrameView f, EntityHandle entity) const {
    switch (EffectRangeType) {
    case EffectRangeType::BulletRange:
        return WeaponConfig::GetRange(f, entity);
    case EffectRangeType::AbilityRange:
        return f->Get<AbilityContainer>(entity).CurrRange;
    case EffectRangeType::DamageRange:
        if (const TacticalPropData* prop = TacticalPropOf(f, entity)) return prop->DamageRange;
        break;
    case EffectRangeType::Default:
        break;
    }
    return EffectRange;
}

FixedNum IndicatorData::GetEffectWidth(ThreadFrameView f, EntityHandle entity) const {
    if (EffectWidthType == EffectWidthType::BulletWidth) return WeaponUtils::Weapon(f, entity).BulletWidth;
    if (EffectWidthType == EffectWidthType::AssistWidth) return WeaponUtils::Weapon(f, entity).AssistWidth;
    return EffectWidth;
}

FixedNum IndicatorData::GetEffectAngle(ThreadFrameView f, EntityHandle entity) const {
    if (EffectAngleType == EffectAngleType::CurrentAngle) return WeaponConfig::GetAngle(f, entity);
    if (EffectAngleType == EffectAngleType::OffsetAngle) return WeaponUtils::Weapon(f, entity).OffsetAngle * 2;
    return EffectAngle;
}

FixedNum IndicatorData::GetLocusHeight(ThreadFrameView f, EntityHandle entity) const {
    const TacticalPropData* prop = LocusHeightType == LocusHeightType::MaxHeight ? TacticalPropOf(f, entity) : nullptr;
    return prop ? prop->MaxHeight : LocusHeight;
}

FixedNum IndicatorData::GetLocusVelocity(ThreadFrameView f, EntityHandle entity) const {
    const TacticalPropData* prop =
        LocusVelocityType == LocusVelocityType::HorizontalSpeed ? TacticalPropOf(f, entity) : nullptr;
    return prop ? prop->HorizontalSpeed : LocusVelocity;
}

FixedVector3 IndicatorData::GetOffset(ThreadFrameView f, EntityHandle entity) const {
    if (HeightType != HeightType::LaunchPoint) return {0, IndicatorHeight, 0};
    const WeaponData& weapon = WeaponConfig::GetData(WeaponUtils::Weapon(f, entity).WeaponId);
    return AvatarConfig::GetLaunchPoint(f->Get<Avatar>(entity).AvatarId, weapon.Id) + weapon.LaunchPoint;
}

FixedVector3 IndicatorData::GetDisplay() const {
    return HeightType == HeightType::LaunchPoint ? IndicatorConfig::GOffset : FixedVector3();
}

} // namespace sim
