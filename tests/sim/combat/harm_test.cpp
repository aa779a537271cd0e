#include <gtest/gtest.h>

#include "sim/combat/combat_utils_harm.h"
#include "sim/combat/filter_system.h"
#include "sim/combat/filter_utils.h"
#include "sim/combat/kda_record_system.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/events.h"
#include "sim/model/filter.h"
#include "sim/model/kda.h"
#include "sim/model/obstacle.h"
#include "sim/model/weapon.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/avatar_config.h"
#include "tests/sim/battle_tables.h"

// Damage, recovery and the modifiers of both.
namespace sim::tests {
namespace {

using namespace CombatUtils;
using Texts = std::vector<std::string>;

struct HarmBattle : Battle {
    EntityHandle Shooter, Target;

    HarmBattle()
        : Battle({FilterSystem::Create, KdaRecordSystem::Create, StateDevSystem::Create, StateDevMainSystem::Create,
                  EntityCommandBufferSystem::Create}) {
        Shooter = Character(0, 1);
        Target = Character(1, 2, {0, 0, 5});
        HealthOf(Target) = {};
        HealthOf(Target).Health = HealthOf(Target).MaxHealth = 100;
    }
    Damageable& HealthOf(EntityHandle e) { return Frame.Get<Damageable>(e); }
    HarmInfo Harm(int32_t val, HarmSource source = HarmSource::Base) {
        HarmInfo harm;
        harm.Val = val;
        harm.Source = source;
        harm.SourceEntity = Shooter;
        return harm;
    }
};

TEST(Harm, TakesArmorThenReplyHealthThenHealth) {
    struct Case {
        const char* Name;
        int32_t Armor, ReplyHealth, Health, Lock, Harm;
        int32_t Taken, ArmorLeft, ReplyHealthLeft, HealthLeft;
        Texts Changes;
        std::optional<RecoverType> Shown;
    };
    const Case cases[] = {
        {"all three", 10, 15, 100, 0, 50, 50, 0, 0, 75, {"armor", "reply", "health"}, RecoverType::Health},
        {"armour alone", 1, 15, 100, 0, 1, 1, 0, 15, 100, {"armor"}, RecoverType::BaseArmor},
        {"more than there is", 0, 0, 30, 0, 99, 30, 0, 0, 0, {"health"}, RecoverType::Health},
        {"health is locked", 0, 0, 40, 30, 100, 10, 0, 0, 30, {"health"}, RecoverType::Health},
        {"below its lock", 0, 30, 50, 70, 25, 10, 0, 20, 50, {"reply"}, RecoverType::Health},
        {"nothing to take", 0, 0, 20, 20, 5, 0, 0, 0, 20, {}, {}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.Name);
        HarmBattle b;
        int32_t graph =
            AddGraph(b, R"("change": {"Class": "SdHealthChangeEvent", "Health": "h", "ReplyHealth": "r", "Armor": "a"},
            "h": {"Class": "TestStep", "Text": "health"}, "r": {"Class": "TestStep", "Text": "reply"},
            "a": {"Class": "TestStep", "Text": "armor"})");
        StateDevSystem::AddStateDev(b.Frame, b.Target, graph, 0);
        Damageable& d = b.HealthOf(b.Target);
        d.Armor = c.Armor;
        d.ReplyHealth = c.ReplyHealth;
        d.Health = c.Health;
        d.LockHealth = c.Lock;
        EXPECT_EQ(ReceiveDamage(b.Frame, b.Target, b.Harm(c.Harm)), c.Taken);
        EXPECT_EQ((std::array{d.Armor, d.ReplyHealth, d.Health}),
                  (std::array{c.ArmorLeft, c.ReplyHealthLeft, c.HealthLeft}));
        EXPECT_EQ(Heard(), c.Changes);
        b.Run();
        auto shown = b.Raised<EventAvatarPropertyChange>();
        ASSERT_EQ(shown.size(), c.Shown ? 1u : 0u);
        if (c.Shown) {
            EXPECT_EQ(shown[0]->Type, *c.Shown);
            EXPECT_EQ(shown[0]->Val, -c.Taken);
            EXPECT_EQ(shown[0]->Source, b.Shooter);
            EXPECT_EQ(shown[0]->Target, b.Target);
        }
        auto caused = b.Raised<EventCauseHarm>();
        ASSERT_EQ(caused.size(), 1u);
        EXPECT_EQ(caused[0]->HarmInfo.Val, c.Taken);
    }
}

TEST(Harm, IsRefused) {
    HarmBattle b;
    Damageable& d = b.HealthOf(b.Target);
    HarmInfo harm = b.Harm(10);
    d.InvincibleTime = 1;
    EXPECT_EQ(ReceiveDamage(b.Frame, b.Target, harm), 0);
    d.InvincibleTime = 0;
    b.Frame.Get<CombatFsm>(b.Target).State = CombatState::Death;
    EXPECT_EQ(ReceiveDamage(b.Frame, b.Target, harm), 0);
    b.Frame.Get<CombatFsm>(b.Target).State = CombatState::Idle;
    EXPECT_EQ(ReceiveDamage(b.Frame, b.Frame.Create(), harm), 0);
    harm.SourceEntity = b.Frame.Create();
    b.Frame.Destroy(harm.SourceEntity);
    EXPECT_EQ(ReceiveDamage(b.Frame, b.Target, harm), 0);
    _globals_& phases = *b.Frame.Global();
    phases.GameEndTick = b.Frame.Number();
    EXPECT_EQ(ReceiveDamage(b.Frame, b.Target, b.Harm(10)), 0);
    phases.GameEndTick = 0;
    for (int32_t* begin : {&phases.GameStartTick, &phases.GameBanInteractTick, &phases.MatchEndTick}) {
        *begin = 0;
        EXPECT_EQ(ReceiveDamage(b.Frame, b.Target, b.Harm(10)), 0) << "before the fight";
    }
    EXPECT_EQ(d.Health, 100);
}

TEST(Harm, ARepeatedKeyIsRefusedForAWhile) {
    HarmBattle b;
    auto hit = [&](int32_t key, bool withoutFilter = false) {
        return ReceiveDamage(b.Frame, b.Target, b.Harm(1), 3, key, withoutFilter);
    };
    EXPECT_EQ(hit(7), 1);
    EXPECT_EQ(hit(7), 0);
    EXPECT_EQ(hit(8), 1);
    EXPECT_EQ(hit(7, true), 1);
    b.Run(2);
    EXPECT_EQ(hit(7), 0);
    b.Run(1);
    EXPECT_EQ(hit(7), 1);
}

TEST(Harm, StopsAtArmorAndReplyHealthIfResisted) {
    HarmBattle b;
    Damageable& d = b.HealthOf(b.Target);
    d.IsResistDamage = true;
    d.Armor = 10;
    d.ReplyHealth = 5;
    EXPECT_EQ(ReceiveDamage(b.Frame, b.Target, b.Harm(40)), 15);
    EXPECT_EQ(d.Health, 100);
    b.Run();
    EXPECT_EQ(b.Raised<EventCauseHarm>().size(), 0u);
    EXPECT_EQ(b.Raised<EventAvatarPropertyChange>().at(0)->Val, -25); // the resisted part of the damage, negative
    EXPECT_EQ(b.Frame.Get<KdaRecord>(b.Target).CurrData.BearVal, 40);
}

TEST(Harm, TakesFallAndGhostHealth) {
    HarmBattle b;
    Avatar& avatar = b.Frame.Get<Avatar>(b.Target);
    avatar.FallHealth = 30;
    avatar.GhostHealth = 20;
    b.HealthOf(b.Target).Armor = 5;
    b.Frame.Get<CombatFsm>(b.Target).State = CombatState::Fall;
    EXPECT_EQ(ReceiveDamage(b.Frame, b.Target, b.Harm(50)), 30);
    b.Frame.Get<CombatFsm>(b.Target).State = CombatState::Ghost;
    EXPECT_EQ(ReceiveDamage(b.Frame, b.Target, b.Harm(5)), 5);
    EXPECT_EQ(avatar.FallHealth, 0);
    EXPECT_EQ(avatar.GhostHealth, 15);
    EXPECT_EQ(b.HealthOf(b.Target).Armor, 5);
    b.Run();
    EXPECT_EQ(b.Raised<EventAvatarPropertyChange>().size(), 0u);
    EXPECT_EQ(b.Raised<EventCauseHarm>().size(), 2u);
    EXPECT_EQ(b.Raised<EventOnHarmLog>().size(), 0u);
    const KdaRecord& record = b.Frame.Get<KdaRecord>(b.Target);
    EXPECT_EQ(record.CurrData.BearVal, 0);
    EXPECT_EQ(b.Frame.Resolve(record.HarmList).Count(), 2);
    EXPECT_EQ(b.Frame.Get<KdaRecord>(b.Shooter).CurrData.TotalHarmVal, 0);
}

TEST(Harm, RemovesDestroyedObjects) {
    HarmBattle b;
    EntityHandle crate = b.Frame.Create();
    Damageable d;
    d.Health = 20;
    b.Frame.Set(crate, d);
    b.Frame.Set(crate, Obstacle{0, ObstacleType::Damageable});
    b.Frame.Add<CommonContainer>(crate);
    ReceiveDamage(b.Frame, crate, b.Harm(19));
    EXPECT_FALSE(CommonUtils::IsRemove(b.Frame, crate));
    ReceiveDamage(b.Frame, crate, b.Harm(1));
    EXPECT_TRUE(CommonUtils::IsRemove(b.Frame, crate));
}

TEST(Harm, ACharacterStaysTheKillerForAWhile) {
    HarmBattle b;
    EntityHandle poison = b.Frame.Create(), other = b.Character(2, 3);
    const KdaRecord& record = b.Frame.Get<KdaRecord>(b.Target);
    auto hit = [&](EntityHandle source) {
        HarmInfo harm = b.Harm(1, HarmSource::Poison);
        harm.SourceEntity = source;
        ReceiveDamage(b.Frame, b.Target, harm);
        return record.Killer;
    };
    EXPECT_EQ(hit(poison), poison);
    EXPECT_EQ(hit(b.Shooter), b.Shooter);
    EXPECT_EQ(hit(other), other);
    b.Frame.Core().Number += AvatarConfig::HarmKeepTick1;
    EXPECT_EQ(hit(poison), other);
    ++b.Frame.Core().Number;
    EXPECT_EQ(hit(poison), poison);
    EXPECT_EQ(record.MarkKillerTick, 0);
}

TEST(Harm, AppliesAModifierOncePerCount) {
    HarmBattle b;
    auto create = [&](int32_t val) {
        return CreateHarm(b.Frame, b.Shooter, val, HarmSource::Weapon, false, WeaponHarmType::Rifle).Val;
    };
    EXPECT_EQ(create(100), 100);
    EXPECT_EQ(create(-5), 1);
    for (int32_t expected : {150, 200}) { // 500 per mille for each count
        FilterSystem::ChangeFilter(b.Frame, b.Shooter, FilterType::Harm, 1, true);
        EXPECT_EQ(create(100), expected);
    }
    EXPECT_EQ(CreateHarm(b.Frame, b.Shooter, 100, HarmSource::Ability, false, WeaponHarmType::Default).Val, 100);
    FilterSystem::ChangeFilter(b.Frame, b.Shooter, FilterType::Harm, 1, false);
    EXPECT_EQ(create(100), 150);
}

TEST(Harm, ModifiersMayDependOnTheDistance) {
    HarmBattle b; // modifier 2 reduces damage by 3 at distances from 2 to 5
    FilterSystem::ChangeFilter(b.Frame, b.Target, FilterType::Harm, 2, true);
    auto at = [&](FixedNum distance) {
        b.Frame.Get<Pose3D>(b.Target).Position = {0, 7, distance}; // height is ignored
        return FilterUtils::ExecuteHarmFilter(b.Frame, b.Target, b.Harm(10), UseState::Receive).Val;
    };
    EXPECT_EQ(at(FixedNum::FromRaw(131071)), 10);
    EXPECT_EQ(at(2), 7);
    EXPECT_EQ(at(5), 7);
    EXPECT_EQ(at(6), 10);
    EXPECT_EQ(FilterUtils::ExecuteHarmFilter(b.Frame, b.Target, b.Harm(10), UseState::Create).Val, 10);
}

TEST(Harm, GrowsByTheVariablesOfItsSource) {
    HarmBattle b;
    int32_t graph = AddGraph(b, R"("event": {"Class": "SdGameEvent", "KeyName": "ExtraRatio", "Next": "note"},
        "note": {"Class": "TestStep", "Text": "ratio"})");
    StateDevSystem::AddStateDev(b.Frame, b.Shooter, graph, 0);
    StateDevSystem::SetKeepVar(b.Frame, b.Shooter, SdGraphConfig::GetVarKey("ExtraHarm"), 10, false);
    StateDevSystem::SetKeepVar(b.Frame, b.Shooter, SdGraphConfig::GetVarKey("ExtraRatio"), 500, false);
    HarmInfo harm = CreateHarm(b.Frame, b.Shooter, 50, HarmSource::Weapon, false, WeaponHarmType::Rifle);
    EXPECT_EQ(harm.Val, 90);
    EXPECT_TRUE(harm.IsExtra);
    EXPECT_EQ(Heard(), Texts{"ratio"});
    EXPECT_EQ(UpdateHarmInfo(b.Frame, b.Harm(50, HarmSource::Weapon), UseState::Receive).Val, 50);
    EXPECT_EQ(UpdateHarmInfo(b.Frame, b.Harm(50, HarmSource::Buff), UseState::Create).Val, 50);
}

TEST(Recovery, FillsTheValueOfItsType) {
    struct Case {
        RecoverType Type;
        int32_t Val;
        std::vector<std::pair<RecoverType, int32_t>> Shown;
    };
    const Case cases[] = {
        {RecoverType::Health, 30, {{RecoverType::Health, 10}, {RecoverType::ReplyHealth, 15}}},
        {RecoverType::Health, 4, {{RecoverType::Health, 4}}},
        {RecoverType::BaseArmor, 30, {{RecoverType::BaseArmor, 20}}},
        {RecoverType::ReplyHealth, 3, {{RecoverType::ReplyHealth, 3}}},
        {RecoverType::Vigor, 70, {{RecoverType::Vigor, 70}}},
        {RecoverType::FallHealth, -5, {{RecoverType::FallHealth, -5}}},
        {RecoverType::FallHealth, 5, {}},
        {RecoverType::Health, -5, {}},
        {RecoverType::Armor, 5, {}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(int(c.Type) * 1000 + c.Val);
        HarmBattle b;
        Damageable& d = b.HealthOf(b.Target);
        d.Health = 90;
        d.MaxArmor = 20;
        d.MaxReplyHealth = 15;
        Avatar& avatar = b.Frame.Get<Avatar>(b.Target);
        avatar.MaxVigor = 50;
        avatar.FallHealth = 3;
        ReceiveRecover(b.Frame, b.Shooter, b.Target, {c.Val, RecoverSource::Skill, c.Type}, false);
        b.Run();
        std::vector<std::pair<RecoverType, int32_t>> shown;
        for (const auto* event : b.Raised<EventAvatarPropertyChange>()) {
            EXPECT_EQ(event->Source, b.Target);
            EXPECT_EQ(event->RecoverSource, RecoverSource::Skill);
            shown.emplace_back(event->Type, event->Val);
        }
        EXPECT_EQ(shown, c.Shown);
        bool isHealth = !shown.empty() && shown[0].first == RecoverType::Health;
        EXPECT_EQ(d.Health, isHealth ? 90 + shown[0].second : 90);
        EXPECT_EQ(b.Frame.Get<KdaRecord>(b.Shooter).CurrData.TreatVal, isHealth ? shown[0].second : 0);
        EXPECT_EQ(avatar.Vigor, c.Type == RecoverType::Vigor ? 50 : 0);
        EXPECT_EQ(avatar.FallHealth, c.Val == -5 && c.Type == RecoverType::FallHealth ? 0 : 3);
    }
}

TEST(Recovery, CountsAsHealedWhateverItsSource) {
    HarmBattle b;
    b.HealthOf(b.Target).Health = 90;
    for (RecoverSource source : {RecoverSource::Drug, RecoverSource::Base})
        ReceiveRecover(b.Frame, b.Shooter, b.Target, {3, source, RecoverType::Health}, false);
    EXPECT_EQ(b.Frame.Get<KdaRecord>(b.Shooter).CurrData.TreatVal, 6);
}

TEST(Recovery, IsModifiedAtSourceAndTarget) {
    HarmBattle b; // modifier 1 doubles health from drugs
    FilterSystem::ChangeFilter(b.Frame, b.Target, FilterType::Recover, 1, true);
    EXPECT_EQ(CreateRecover(b.Frame, b.Target, {10, RecoverSource::Drug, RecoverType::Health}).Val, 20);
    EXPECT_EQ(CreateRecover(b.Frame, b.Target, {10, RecoverSource::Skill, RecoverType::Health}).Val, 10);
    EXPECT_EQ(CreateRecover(b.Frame, b.Target, {10, RecoverSource::Drug, RecoverType::BaseArmor}).Val, 10);
    b.HealthOf(b.Target).Health = 10;
    ReceiveRecover(b.Frame, b.Shooter, b.Target, {10, RecoverSource::Drug, RecoverType::Health}, false);
    EXPECT_EQ(b.HealthOf(b.Target).Health, 30);
    ReceiveRecover(b.Frame, b.Shooter, b.Target, {10, RecoverSource::Drug, RecoverType::Health}, true);
    EXPECT_EQ(b.HealthOf(b.Target).Health, 40);
}

TEST(Filters, AreCounted) {
    HarmBattle b;
    FilterContainer& container = b.Frame.Get<FilterContainer>(b.Target);
    Damageable& d = b.HealthOf(b.Target);
    d.Id = 1; // 1000 health, and 100 per mille more for each count
    auto change = [&](FilterType type, int32_t id, bool isAdd) {
        FilterSystem::ChangeFilter(b.Frame, b.Target, type, id, isAdd);
        return d.MaxHealth;
    };
    EXPECT_EQ(change(FilterType::Avatar, 1, true), 1100);
    EXPECT_EQ(change(FilterType::Avatar, 1, true), 1200);
    EXPECT_EQ(change(FilterType::Avatar, 1, false), 1100);
    EXPECT_EQ(b.Frame.Resolve(container.AvatarFilterDict)[1], 1);
    EXPECT_EQ(change(FilterType::Avatar, 1, false), 1000);
    d.MaxHealth = 5;
    EXPECT_EQ(change(FilterType::Avatar, 1, false), 1000); // not held, but the value is recomputed all the same
    EXPECT_TRUE(b.Frame.Resolve(container.AvatarFilterDict).Empty());

    change(FilterType::Harm, 0, true);
    change(FilterType(7), 1, true);
    EXPECT_TRUE(b.Frame.Resolve(container.HarmFilterDict).Empty());
    EXPECT_EQ(FilterUtils::ExecutePickCostFilter(b.Frame, b.Target, 40), 40);
    change(FilterType::PickCost, 1, true);
    EXPECT_EQ(FilterUtils::ExecutePickCostFilter(b.Frame, b.Target, 40), 0);
}

TEST(Filters, WeaponFiltersChangeOnePropertyOfEachSlot) {
    HarmBattle b;
    WeaponContainer& weapons = b.Frame.Get<WeaponContainer>(b.Target);
    weapons.Default.WeaponId = weapons.Second.WeaponId = 1011;
    FilterUtils::UpdateWeaponAllFilter(b.Frame, b.Target);
    int32_t harm = weapons.Default.HarmVal, clip = weapons.Default.ClipSize;
    ASSERT_GT(harm, 0);
    weapons.Second.ClipSize = 99; // a full update would reset it
    FilterSystem::ChangeFilter(b.Frame, b.Target, FilterType::Weapon, 1, true);
    EXPECT_EQ(weapons.Default.HarmVal, harm * 1100 / 1000);
    EXPECT_EQ(weapons.Second.HarmVal, harm * 1100 / 1000);
    EXPECT_EQ(weapons.First.HarmVal, 0);
    EXPECT_EQ(weapons.Second.ClipSize, 99);
    FilterSystem::ChangeFilter(b.Frame, b.Target, FilterType::Weapon, 2, true);
    EXPECT_EQ(weapons.Second.ClipSize, clip - 4);
}

} // namespace
} // namespace sim::tests
