#include <gtest/gtest.h>

#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/sd_var_filter_config.h"
#include "sim/model/ability.h"
#include "sim/model/avatar.h"
#include "sim/model/damageable.h"
#include "sim/model/filter.h"
#include "sim/model/knapsack.h"
#include "sim/model/movable.h"
#include "sim/model/weapon.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/avatar_filter_config.h"
#include "sim/tables/avatar_level_config.h"
#include "sim/tables/tac_filter_config.h"
#include "sim/tables/weapon_filter_config.h"
#include "tests/sim/tables/tables_frame.h"

namespace sim::tests {
namespace {

TEST(TablesFilters, TermsRoundConsistently) {
    FilterTerms none;
    EXPECT_EQ(none.Apply(-5), -5); // without terms, the minimum of 0 doesn't apply either
    const struct {
        FixedNum F, R, C;
        int64_t Value, Result, Factor;
    } cases[] = {
        {0, 100, 0, 65536, 72089, 72089},
        {0, 333, 0, 7 * 65536, 611516, 611513}, // R / 1000 is rounded before the multiplication
        {1, 0, FixedNum::Half(), 65536, 163840, 163840},
        {0, 0, -5, 2 * 65536, 0, 0},
        {0, -1, 0, 1, 0, 0},
    };
    for (const auto& each : cases) {
        FilterTerms terms{each.F, each.R, each.C};
        EXPECT_EQ(terms.Apply(FixedNum::FromRaw(each.Value)).Raw, each.Result);
        EXPECT_EQ(terms.ApplyFactor(FixedNum::FromRaw(each.Value)).Raw, each.Factor);
    }
    EXPECT_EQ((FilterTerms{0, 100, 0}.Apply(105)), 115); // 115.5
    EXPECT_EQ((FilterTerms{0, -300, 0}.Apply(10'000'000)), 7'000'000);
}

struct Hero : TableFrame {
    EntityHandle Entity = Frame.Create();

    explicit Hero(int32_t level = 1) {
        const AvatarData& data = AvatarConfig::GetAvatarData(1);
        Avatar avatar;
        avatar.AvatarId = data.Id;
        avatar.Level = level;
        Frame.Set(Entity, avatar);
        Damageable health;
        health.Id = data.DamageableId;
        health.Health = 5000;
        Frame.Set(Entity, health);
        Movable movable;
        movable.MoveId = data.MoveId;
        Frame.Set(Entity, movable);
        AbilityContainer ability;
        ability.Id = 1;
        ability.MaxLayer = 7;
        Frame.Set(Entity, ability);
        Frame.Set(Entity, Knapsack());
        Frame.Set(Entity, ReplenishBlood());
        FilterContainer filters;
        Frame.Allocate(filters.AvatarFilterDict);
        Frame.Allocate(filters.WeaponFilterDict);
        Frame.Allocate(filters.TacFilterDict);
        Frame.Allocate(filters.SdVarFilterDict);
        Frame.Set(Entity, filters);
    }
    template <class T>
    T& Get() {
        return Frame.Get<T>(Entity);
    }
    void Hold(FrameDictionaryRef<int32_t, int32_t> FilterContainer::* dict, int32_t id, int32_t count) {
        Frame.Resolve(Get<FilterContainer>().*dict).Set(id, count);
    }
};

TEST(TablesFilters, AvatarPropertiesFollowTablesLevelAndModifiers) {
    Hero hero(3);
    auto maxHealth = [&] {
        AvatarFilterConfig::UpdateAllFilter(hero.Frame, hero.Entity);
        return hero.Get<Damageable>().MaxHealth;
    };
    EXPECT_EQ(maxHealth(), 1200);
    EXPECT_EQ(hero.Get<Damageable>().Health, 1200); // limited to the maximum
    EXPECT_EQ(hero.Get<Damageable>().MaxReplyHealth, 220);
    EXPECT_EQ(hero.Get<Movable>().MaxMoveSpeed, FixedNum(5));
    EXPECT_EQ(hero.Get<Avatar>().ViewRadius, FixedNum(12));
    EXPECT_EQ(hero.Get<Knapsack>().TacMaxVal, 3);
    EXPECT_EQ(hero.Get<AbilityContainer>().Cooldown, 60);
    EXPECT_EQ(hero.Get<AbilityContainer>().MaxLayer, 7);    // the ability has no charges
    EXPECT_EQ(hero.Get<ReplenishBlood>().BloodMaxVal, 710); // half of 1000 + 200 + the levels' 220

    hero.Hold(&FilterContainer::AvatarFilterDict, 1, 1);
    EXPECT_EQ(maxHealth(), 1300); // 10 % of the table's 1000
    EXPECT_EQ(hero.Get<Damageable>().Health, 1200);
    hero.Hold(&FilterContainer::AvatarFilterDict, 1, 2);
    EXPECT_EQ(maxHealth(), 1400);
    hero.Hold(&FilterContainer::AvatarFilterDict, 1, 0);
    EXPECT_EQ(maxHealth(), 1200);
    hero.Hold(&FilterContainer::AvatarFilterDict, 3, 1);
    EXPECT_EQ(maxHealth(), 200); // the value before the level bonus is at least 0

    hero.Hold(&FilterContainer::AvatarFilterDict, 4, 1);
    AvatarFilterConfig::UpdateFilter(hero.Frame, hero.Entity, AvatarPropertyType::TacVolumeMax);
    EXPECT_EQ(hero.Get<Knapsack>().TacMaxVal, 5);
    EXPECT_EQ(AvatarFilterConfig::GetVal(hero.Frame, hero.Entity, 10, AvatarPropertyType::TacVolumeMax), 12);
    EXPECT_EQ(AvatarFilterConfig::GetVal(hero.Frame, hero.Frame.Create(), 10, AvatarPropertyType::TacVolumeMax), 10);
}

TEST(TablesFilters, AvatarsBeingCreatedAreSkipped) {
    Hero hero;
    hero.Get<Avatar>().AvatarId = 0;
    hero.Get<Avatar>().ViewRadius = 3;
    AvatarFilterConfig::UpdateAllFilter(hero.Frame, hero.Entity);
    EXPECT_EQ(hero.Get<Avatar>().ViewRadius, FixedNum(3));
}

TEST(TablesFilters, LevelsAddUp) {
    TableFrame t;
    EXPECT_EQ(AvatarLevelConfig::GetAvatarHealth(1, 0), 0);
    EXPECT_EQ(AvatarLevelConfig::GetAvatarHealth(1, 3), 200);
    EXPECT_EQ(AvatarLevelConfig::GetAvatarHealth(1, 9), 300);
    EXPECT_EQ(AvatarLevelConfig::GetAvatarHealth(2, 9), 0);
    EXPECT_EQ(AvatarLevelConfig::GetAvatarWeaponHarmVal(1, 3, WeaponIlk::Pistol), FixedNum(175));
    std::vector<const AvatarLevelData*> list;
    EXPECT_FALSE(AvatarLevelConfig::GetAvatarLevelData(list, 2, 9));
    EXPECT_TRUE(AvatarLevelConfig::GetAvatarLevelData(list, 1, 9));
    ASSERT_EQ(list.size(), 3u);
    EXPECT_EQ(list[1]->Ratio(WeaponIlk::Pistol), FixedNum(50)); // only the first entry counts
    EXPECT_EQ(list[2]->HarmIds, std::vector<int32_t>{1});
}

TEST(TablesFilters, WeaponProperties) {
    Hero hero;
    WeaponInst weapon;
    WeaponFilterConfig::UpdateAllFilter(hero.Frame, hero.Entity, weapon);
    EXPECT_EQ(weapon.ClipSize, 0); // empty slot
    weapon.WeaponId = 1011;
    weapon.BulletNum = 12;
    WeaponFilterConfig::UpdateAllFilter(hero.Frame, hero.Entity, weapon);
    EXPECT_EQ(weapon.HarmVal, 110); // level 1 gives pistols a bonus of 10 %
    EXPECT_EQ(weapon.ClipSize, 12);
    EXPECT_EQ(weapon.BulletSpeed, FixedNum(1));

    hero.Hold(&FilterContainer::WeaponFilterDict, 1, 1);
    hero.Hold(&FilterContainer::WeaponFilterDict, 2, 1);
    hero.Hold(&FilterContainer::WeaponFilterDict, 3, 1); // for an unknown weapon
    WeaponFilterConfig::UpdateAllFilter(hero.Frame, hero.Entity, weapon);
    EXPECT_EQ(weapon.HarmVal, 121);
    EXPECT_EQ(weapon.ClipSize, 8);
    EXPECT_EQ(weapon.BulletNum, 8);
    WeaponInst other;
    other.WeaponId = 1012;
    WeaponFilterConfig::UpdateFilter(hero.Frame, hero.Entity, other, WeaponPropertyType::ClipSize);
    EXPECT_EQ(other.ClipSize, 12);
    EXPECT_EQ(other.HarmVal, 0); // only the requested property is updated

    hero.Hold(&FilterContainer::WeaponFilterDict, 99, 1);
    EXPECT_THROW(WeaponFilterConfig::UpdateAllFilter(hero.Frame, hero.Entity, weapon), common::KeyNotFoundError);
}

TEST(TablesFilters, TacticalProps) {
    Hero hero;
    hero.Hold(&FilterContainer::TacFilterDict, 1, 1);
    hero.Hold(&FilterContainer::TacFilterDict, 2, 1); // for another prop
    Knapsack& knapsack = hero.Get<Knapsack>();
    knapsack.CoolDown = 7;
    TacFilterConfig::UpdateAllFilter(hero.Frame, hero.Entity);
    EXPECT_EQ(knapsack.CoolDown, 7); // no tactical prop: unchanged
    knapsack.TacId = 2001;
    TacFilterConfig::UpdateAllFilter(hero.Frame, hero.Entity);
    EXPECT_EQ(knapsack.CoolDown, 30); // for a duplicate modifier id, the first row applies
    EXPECT_EQ(knapsack.ThrowDistance, FixedNum(8));
}

TEST(TablesFilters, GraphVariables) {
    Hero hero;
    hero.Hold(&FilterContainer::SdVarFilterDict, 1, 1);
    hero.Hold(&FilterContainer::SdVarFilterDict, 2, 1);
    auto get = [&](const char* name, SdVarType type) {
        return SdVarFilterConfig::GetSdVar(hero.Frame, hero.Entity, SdGraphConfig::GetVarKey(name), type, 2);
    };
    EXPECT_EQ(get("Power", SdVarType::Set), FixedNum(3));
    EXPECT_EQ(get("Power", SdVarType::Get), FixedNum(0));
    EXPECT_EQ(get("Steps", SdVarType::Set), FixedNum(3));
    EXPECT_EQ(get("Steps", SdVarType::Get), FixedNum(2));
    EXPECT_EQ(get("Unknown", SdVarType::Set), FixedNum(2));
}

} // namespace
} // namespace sim::tests
