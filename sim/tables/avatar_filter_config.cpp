#include "sim/tables/avatar_filter_config.h"

#include "sim/model/ability.h"
#include "sim/model/avatar.h"
#include "sim/model/damageable.h"
#include "sim/model/filter.h"
#include "sim/model/frame.h"
#include "sim/model/knapsack.h"
#include "sim/model/movable.h"
#include "sim/model/prop_picker.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/avatar_level_config.h"
#include "sim/tables/damageable_config.h"
#include "sim/tables/movable_config.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/table_load.h"

namespace sim {
namespace {

using Type = AvatarPropertyType;

bool s_loaded = false;
// Copies of the table's rows, and modifiers added by AddFilter.
std::unordered_map<int32_t, AvatarFilter> s_avatarFilterDb;
TableStatics s_avatarFilterStatics(s_loaded, s_avatarFilterDb);

constexpr Type BaseTypes[] = {Type::Health, Type::MoveSpeed, Type::BaseArmor, Type::ReplyHealth, Type::Mass};
constexpr Type Types[] = {Type::ViewRadius,         Type::ViewBlockRadius, Type::ViewHeight,     Type::ScoutDistance,
                          Type::SeparationDistance, Type::AbilityCoolDown, Type::RangeThreshold, Type::Vigor,
                          Type::RunSpeed,           Type::MaxBloodBValue,  Type::BattleTick,     Type::TacVolumeMax,
                          Type::AbilityMaxLayer,    Type::AbilityRange,    Type::PickRange};
constexpr int TypeCount = int(Type::BloodUnitValue) + 1;

// Components of an entity that hold properties. Null: missing; its properties are skipped.
struct Parts {
    Parts(ThreadFrameView f, EntityHandle entity)
        : Avatar(f->TryGet<sim::Avatar>(entity)),
          Damageable(f->TryGet<sim::Damageable>(entity)),
          Movable(f->TryGet<sim::Movable>(entity)),
          Ability(f->TryGet<AbilityContainer>(entity)),
          Knapsack(f->TryGet<sim::Knapsack>(entity)),
          Picker(f->TryGet<PropNodePicker>(entity)),
          Blood(f->TryGet<ReplenishBlood>(entity)) {}
    sim::Avatar* Avatar;
    sim::Damageable* Damageable;
    sim::Movable* Movable;
    AbilityContainer* Ability;
    sim::Knapsack* Knapsack;
    PropNodePicker* Picker;
    ReplenishBlood* Blood;
};

void UpdateAvatar(Avatar& avatar, Type type, const FilterTerms& terms) {
    if (type == Type::BattleTick) {
        avatar.BattleTick = std::max(1, terms.Apply(PrototypeConfig::DisengageBattleTime1));
        return;
    }
    if (avatar.AvatarId <= 0) return; // the avatar is still being created
    const AvatarData& data = AvatarConfig::GetAvatarData(avatar.AvatarId);
    switch (type) {
    case Type::ViewRadius:
        avatar.ViewRadius = terms.Apply(data.ViewRadius);
        break;
    case Type::ViewBlockRadius:
        avatar.ViewBlockRadius = terms.Apply(data.ViewBlockRadius);
        break;
    case Type::ViewHeight:
        avatar.ViewHeight = terms.Apply(data.ViewHeight);
        break;
    case Type::ScoutDistance:
        avatar.ScoutDistance = terms.Apply(data.ScoutDistance);
        break;
    case Type::SeparationDistance:
        avatar.SeparationDistance = terms.Apply(data.SeparationDistance);
        break;
    case Type::RangeThreshold:
        avatar.RangeThreshold = terms.Apply(data.RangeThreshold);
        break;
    case Type::RunSpeed:
        avatar.RunSpeed = terms.Apply(data.RunSpeed);
        break;
    case Type::Vigor:
        avatar.MaxVigor = terms.Apply(data.Vigor);
        avatar.Vigor = std::min(avatar.Vigor, avatar.MaxVigor);
        break;
    default:
        break;
    }
}

void UpdateHealth(Damageable& health, const Avatar* avatar, Type type, const FilterTerms& terms) {
    const DamageableData& data = DamageableConfig::GetData(health.Id);
    int32_t avatarId = avatar ? avatar->AvatarId : 0, level = avatar ? avatar->Level : 0;
    switch (type) {
    case Type::Health:
        if (health.Id != 0)
            health.MaxHealth = AvatarLevelConfig::GetAvatarHealth(avatarId, level) + terms.Apply(data.Health);
        health.Health = std::min(health.Health, health.MaxHealth);
        break;
    case Type::BaseArmor:
        if (health.Id != 0) health.MaxArmor = terms.Apply(data.Armor);
        health.Armor = std::min(health.Armor, health.MaxArmor);
        break;
    case Type::ReplyHealth:
        if (health.Id != 0)
            health.MaxReplyHealth =
                AvatarLevelConfig::GetAvatarReplyHealth(avatarId, level) + terms.Apply(data.ReplyHealth);
        health.ReplyHealth = std::min(health.ReplyHealth, health.MaxReplyHealth);
        break;
    default:
        break;
    }
}

// The capacity of the healing bottle is a fraction of the total health before modifiers; the bottle's modifiers change
// that fraction.
void UpdateBloodBottle(const Parts& parts, const FilterTerms& terms) {
    int32_t total = 0, perMille = 0;
    if (parts.Damageable && parts.Damageable->Id != 0) {
        const DamageableData& data = DamageableConfig::GetData(parts.Damageable->Id);
        total = data.Health + data.ReplyHealth;
        perMille = terms.Apply(data.BloodHealthVal);
    }
    if (const Avatar* avatar = parts.Avatar; avatar && avatar->AvatarId != 0)
        total += AvatarLevelConfig::GetAvatarHealth(avatar->AvatarId, avatar->Level) +
                 AvatarLevelConfig::GetAvatarReplyHealth(avatar->AvatarId, avatar->Level);
    FilterTerms part;
    part.Ratio = FixedNum(std::max(0, perMille)) - FixedNum(1000);
    parts.Blood->BloodMaxVal = part.Apply(total);
    parts.Blood->BloodVolume = std::min(parts.Blood->BloodVolume, parts.Blood->BloodMaxVal);
}

void UpdateItemFilter(const Parts& parts, Type type, const FilterTerms& terms) {
    switch (type) {
    case Type::Health:
    case Type::BaseArmor:
    case Type::ReplyHealth:
        if (parts.Damageable) UpdateHealth(*parts.Damageable, parts.Avatar, type, terms);
        break;
    case Type::MoveSpeed:
        if (Movable* movable = parts.Movable) {
            if (movable->MoveId != 0)
                movable->MaxMoveSpeed = terms.Apply(MovableConfig::GetData(movable->MoveId).MoveSpeed);
            movable->MaxMoveSpeed = Min(movable->MaxMoveSpeed, AvatarConfig::MaxSpeed1);
        }
        break;
    case Type::Mass:
        if (Movable* movable = parts.Movable; movable && movable->MoveId != 0)
            movable->Mass = terms.Apply(MovableConfig::GetData(movable->MoveId).Mass);
        break;
    case Type::AbilityCoolDown:
    case Type::AbilityMaxLayer:
    case Type::AbilityRange:
        if (AbilityContainer* ability = parts.Ability) {
            const AbilityData& data = AbilityConfig::GetAbilityDataById(ability->Id);
            if (type == Type::AbilityCoolDown) ability->Cooldown = terms.Apply(data.Cooldown);
            if (type == Type::AbilityRange) ability->Range = terms.Apply(data.Range);
            if (type == Type::AbilityMaxLayer) {
                if (data.MaxLayer == 0) break; // the ability has no charges, so modifiers don't apply
                ability->MaxLayer = std::max(1, terms.Apply(data.MaxLayer));
                ability->CurLayer = std::min(ability->CurLayer, ability->MaxLayer);
            }
        }
        break;
    case Type::TacVolumeMax:
        if (Knapsack* knapsack = parts.Knapsack) {
            int32_t base = PropConfig::GetPropDataById(PropConfig::GetTacVolumeId()).TopLimit;
            knapsack->TacMaxVal = std::max(1, terms.Apply(base));
            knapsack->TacVal = std::min(knapsack->TacVal, knapsack->TacMaxVal);
        }
        break;
    case Type::PickRange:
        if (parts.Picker) parts.Picker->PickRange = terms.Apply(PropConfig::GetCommonPropDistance());
        break;
    case Type::MaxBloodBValue:
        if (parts.Blood) UpdateBloodBottle(parts, terms);
        break;
    default:
        if (parts.Avatar) UpdateAvatar(*parts.Avatar, type, terms);
        break;
    }
}

FrameDictionary<int32_t, int32_t> FiltersOf(ThreadFrameView f, const FilterContainer& container) {
    return f->Resolve(container.AvatarFilterDict);
}

} // namespace

TABLE_ASSET(AvatarFilterConfig)

void AvatarFilterConfig::InitConfig(FrameCore& f) {
    if (!s_loaded) InitConfig(*FindInvariantTable<AvatarFilterConfig>(f, "Filter/AvatarFilterConfig"));
}

void AvatarFilterConfig::InitConfig(const AvatarFilterConfig& asset) {
    if (s_loaded) return;
    std::unordered_map<int32_t, AvatarFilter> filters;
    for (const AvatarFilter& filter : asset.AvatarFilters)
        if (!filters.emplace(filter.Id, filter).second)
            throw common::ArgumentError(LocationOf(asset, &filter.Id) + ": another modifier has this id");
    filters.merge(s_avatarFilterDb); // keeps modifiers that were added before loading
    s_avatarFilterDb = std::move(filters);
    s_loaded = true;
}

const AvatarFilter& AvatarFilterConfig::GetFilter(int32_t id) {
    auto found = s_avatarFilterDb.find(id);
    if (found == s_avatarFilterDb.end()) FailWithKey("AvatarFilterConfig__GetFilter__NotFound__", KeyText(id));
    return found->second;
}

void AvatarFilterConfig::AddFilter(int32_t id, const AvatarFilter& filter) {
    s_avatarFilterDb.insert_or_assign(id, filter);
}

FilterTerms AvatarFilterConfig::UpdateParams(const FrameDictionary<int32_t, int32_t>& held, AvatarPropertyType type) {
    FilterTerms terms;
    for (auto [id, count] : held)
        if (auto found = s_avatarFilterDb.find(id); found != s_avatarFilterDb.end() && found->second.Type == type)
            terms.Add(found->second, count);
    return terms;
}

void AvatarFilterConfig::UpdateAllFilter(ThreadFrameView f, EntityHandle entity) {
    ProfilerScope scope("AvatarFilterConfig__UpdateAllFilter");
    Parts parts(f, entity);
    FilterTerms terms[TypeCount]; // one pass over the held modifiers covers all properties
    {
        ProfilerScope inner("AvatarFilterConfig__UpdateAllFilter__111");
        for (auto [id, count] : FiltersOf(f, f->Get<FilterContainer>(entity)))
            if (auto found = s_avatarFilterDb.find(id); found != s_avatarFilterDb.end())
                if (uint32_t type = uint32_t(found->second.Type); type < TypeCount)
                    terms[type].Add(found->second, count);
    }
    ProfilerScope inner("AvatarFilterConfig__UpdateAllFilter__222");
    for (Type type : BaseTypes) UpdateItemFilter(parts, type, terms[int(type)]);
    for (Type type : Types) UpdateItemFilter(parts, type, terms[int(type)]);
}

void AvatarFilterConfig::UpdateFilter(ThreadFrameView f, EntityHandle entity, AvatarPropertyType type) {
    UpdateItemFilter(Parts(f, entity), type, UpdateParams(FiltersOf(f, f->Get<FilterContainer>(entity)), type));
}

int32_t AvatarFilterConfig::GetVal(ThreadFrameView f, EntityHandle entity, int32_t val, AvatarPropertyType type) {
    const FilterContainer* container = f->TryGet<FilterContainer>(entity);
    return container ? UpdateParams(FiltersOf(f, *container), type).Apply(val) : val;
}

} // namespace sim
