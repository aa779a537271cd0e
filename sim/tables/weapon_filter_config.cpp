#include "sim/tables/weapon_filter_config.h"

#include "sim/model/avatar.h"
#include "sim/model/filter.h"
#include "sim/model/frame.h"
#include "sim/model/weapon.h"
#include "sim/tables/avatar_level_config.h"
#include "sim/tables/filter_terms.h"
#include "sim/tables/table_load.h"
#include "sim/tables/weapon_config.h"

namespace sim {
namespace {

TableIndex<WeaponFilter> s_weaponFilterDb;
TableStatics s_weaponFilterStatics(s_weaponFilterDb);

constexpr int WeaponTypeCount = int(WeaponPropertyType::RangeThreshold) + 1;

bool AppliesTo(const WeaponFilter& filter, int32_t weaponId) {
    const std::vector<int32_t>& ids = filter._WeaponIds;
    return ids.empty() || std::find(ids.begin(), ids.end(), weaponId) != ids.end();
}

// Calls f(filter, count) for each of the entity's modifiers that apply to the weapon.
template <class F>
void ForEachFilter(ThreadFrameView view, EntityHandle entity, const WeaponInst& weapon, F&& f) {
    const FilterContainer* container = view->TryGet<FilterContainer>(entity);
    if (!container) return;
    for (auto [id, count] : view->Resolve(container->WeaponFilterDict)) {
        const WeaponFilter& filter = WeaponFilterConfig::GetFilter(id);
        if (AppliesTo(filter, weapon.WeaponId)) f(filter, count);
    }
}

// Damage after the bonus of the avatar's level, which applies before modifiers.
int32_t LevelHarm(ThreadFrameView f, EntityHandle entity, const WeaponData& data) {
    const Avatar* avatar = f->TryGet<Avatar>(entity);
    if (!avatar) return data.HarmVal;
    FilterTerms level;
    level.Ratio = AvatarLevelConfig::GetAvatarWeaponHarmVal(avatar->AvatarId, avatar->Level, data.WeaponIlk);
    return level.Apply(data.HarmVal);
}

void UpdateType(ThreadFrameView f, EntityHandle entity, WeaponInst& weapon, const WeaponData& data,
                WeaponPropertyType type, const FilterTerms& terms) {
#define SAME(Name)                            \
    case WeaponPropertyType::Name:            \
        weapon.Name = terms.Apply(data.Name); \
        break;
    switch (type) {
        SAME(PreheatTime)
        SAME(RepelForce)
        SAME(BulletRange)
        SAME(BulletExtraRange)
        SAME(BulletWidth)
        SAME(BulletSpeed)
        SAME(ReloadTime)
        SAME(SwitchInTime)
        SAME(SwitchOutTime)
        SAME(AttackInterval)
        SAME(OffsetAngle)
        SAME(ReduceSpeed)
        SAME(MoveOffsetAngle)
        SAME(AttackOffsetAngle)
        SAME(MaxAttackOffsetAngle)
        SAME(DelayReduceAttackTick)
        SAME(ReduceAttackOffsetAngle)
        SAME(ReloadReduceSpeed)
        SAME(ViewHeight)
        SAME(RangeThreshold)
    case WeaponPropertyType::HarmVal:
        weapon.HarmVal = terms.Apply(LevelHarm(f, entity, data));
        break;
    case WeaponPropertyType::ClipSize:
        weapon.ClipSize = terms.Apply(data.ClipSize);
        weapon.BulletNum = std::min(weapon.BulletNum, weapon.ClipSize);
        break;
    case WeaponPropertyType::AssistWidth:
        weapon.AssistWidth = Max(0, terms.Apply(data.AssistWidth));
        break;
    case WeaponPropertyType::ConsumeBulletNum:
        weapon.ConsumeBulletNum = std::max(0, terms.Apply(data.ConsumeBulletNum));
        break;
    }
#undef SAME
}

} // namespace

TABLE_ASSET(WeaponFilterConfig)

void WeaponFilterConfig::InitConfig(FrameCore& f) {
    if (s_weaponFilterDb) return;
    WeaponConfig::InitConfig(f);
    auto table = FindInvariantTable<WeaponFilterConfig>(f, "Filter/WeaponFilterConfig");
    s_weaponFilterDb = BuildIndex(table, table->WeaponFilters, &WeaponFilter::Id,
                                  [](WeaponFilter& filter) { filter._WeaponIds = ParseInts(filter.WeaponIds); });
}

const WeaponFilter& WeaponFilterConfig::GetFilter(int32_t id) {
    return s_weaponFilterDb.Get(id, "WeaponFilterConfig__GetFilter__NotFound__");
}

void WeaponFilterConfig::UpdateAllFilter(ThreadFrameView f, EntityHandle entity, WeaponInst& weapon) {
    if (weapon.IsNull()) return;
    ProfilerScope scope("WeaponFilterConfig__UpdateAllFilter");
    const WeaponData& data = WeaponConfig::GetData(weapon.WeaponId);
    FilterTerms terms[WeaponTypeCount]; // one pass over the held modifiers covers all properties
    ForEachFilter(f, entity, weapon, [&](const WeaponFilter& filter, int32_t count) {
        if (uint32_t type = uint32_t(filter.Type); type < WeaponTypeCount) terms[type].Add(filter, count);
    });
    for (int type = 0; type < WeaponTypeCount; ++type)
        UpdateType(f, entity, weapon, data, WeaponPropertyType(type), terms[type]);
}

void WeaponFilterConfig::UpdateFilter(ThreadFrameView f, EntityHandle entity, WeaponInst& weapon,
                                      WeaponPropertyType type) {
    if (weapon.IsNull()) return;
    ProfilerScope scope("WeaponFilterConfig__UpdateFilter");
    const WeaponData& data = WeaponConfig::GetData(weapon.WeaponId);
    FilterTerms terms;
    {
        ProfilerScope sums("WeaponFilterConfig__UpdateFilter__111");
        ForEachFilter(f, entity, weapon, [&](const WeaponFilter& filter, int32_t count) {
            if (filter.Type == type) terms.Add(filter, count);
        });
    }
    ProfilerScope write("WeaponFilterConfig__UpdateFilter__555");
    UpdateType(f, entity, weapon, data, type, terms);
}

} // namespace sim
