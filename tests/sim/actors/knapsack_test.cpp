#include <gtest/gtest.h>

#include "sim/actors/knapsack_system.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/actors/prop_node_utils.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/events.h"
#include "sim/model/tactical_prop.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/tactical_prop_config.h"
#include "tests/sim/battle_fixture.h"

namespace sim::tests {
namespace {

using namespace KnapsackUtils;

struct KnapsackTest : testing::Test {
    Battle B{{&KnapsackSystem::Create, &EntityCommandBufferSystem::Create}};
    sim::Frame& F = B.Frame;
    EntityHandle Who = B.Character(0, 1);
    Knapsack& Bag = F.Get<Knapsack>(Who);
    ReplenishBlood& Bottle = F.Get<ReplenishBlood>(Who);

    KnapsackTest() {
        FrameExtensions::InitProp(F);
        Bag.TacMaxVal = 3;
        Bottle.BloodMaxVal = 1000;
    }
    // All props on the map: id and value.
    std::vector<std::pair<int32_t, int32_t>> Dropped() {
        std::vector<std::pair<int32_t, int32_t>> found;
        auto nodes = FrameExtensions::AllPropNode(F)[0];
        for (auto [id, node] : nodes)
            for (const PropInst& prop : FrameExtensions::GetAllPropInst(F, node))
                found.emplace_back(prop.PropId, prop.Value);
        return found;
    }
};

TEST_F(KnapsackTest, AddsWhatFits) {
    Bag.BulletBagVal = 90;
    EXPECT_EQ(CanPickVal(F, Who, 3001), 10);
    EXPECT_EQ(AddBulletBag(F, Who, 30), 10);
    EXPECT_EQ(AddBulletBag(F, Who, 30), 0); // full, and no event
    Bottle.BloodVolume = 700;
    EXPECT_EQ(AddBloodBottleVolume(F, Who, 600), 300);
    EXPECT_EQ(Bottle.BloodVolume, 1000);
    EXPECT_EQ(AddTacVolume(F, Who, 3003, 5, 0), 3);
    EXPECT_EQ(CanPickVal(F, Who, 3003), 0);
    EXPECT_FALSE(AddProp(F, Who, 3001, -5, 0, false));
    B.Run();
    std::vector<std::pair<int32_t, int32_t>> changes;
    for (const EventPropChange* e : B.Raised<EventPropChange>()) changes.emplace_back(e->PropId, e->Val);
    EXPECT_EQ(changes, (std::vector<std::pair<int32_t, int32_t>>{{3001, 10}, {3002, 300}, {3003, 3}}));
}

TEST_F(KnapsackTest, HoldsOneTacticalProp) {
    Bag.IsCreateSceneProp = true;
    EXPECT_EQ(AddTac(F, Who, 2001, 0, true), 1);
    EXPECT_EQ(AddTac(F, Who, 2001, 0, true), 0);
    EXPECT_EQ(CanPickVal(F, Who, 2001), 0);
    EXPECT_EQ(Bag.CoolDown, 60);
    EXPECT_EQ(AddTac(F, Who, 2002, 0, true), 1);
    for (int32_t amount : {0, -5}) RemoveProp(F, Who, 2002, amount); // amounts below 1 are ignored
    EXPECT_TRUE(HasProp(F, Who, 2002));
    EXPECT_EQ(Dropped(), (std::vector<std::pair<int32_t, int32_t>>{{2001, 1}}));
    RemoveProp(F, Who, 2002, 1);
    EXPECT_FALSE(HasProp(F, Who, 2002));
    EXPECT_EQ(Dropped().size(), 2u);
}

TEST_F(KnapsackTest, DiscardsOnlyWhatItHas) {
    Bag.IsCreateSceneProp = true;
    auto reset = [&] {
        Bag.BulletBagVal = 50;
        Bag.TacVal = 2;
        Bottle.BloodVolume = 500;
        Bottle.BloodMaxVal = 2000;
    };
    struct Case {
        int32_t PropId, Val, Bullets, Volume, Blood, Drop;
    };
    for (const Case& c :
         {Case{3001, 20, 30, 2, 500, 20}, Case{3001, 51, 50, 2, 500, 0}, Case{3001, -20, 50, 2, 500, 0},
          Case{3002, 100, 50, 2, 400, 50}, Case{3002, 9999, 50, 2, 0, 250}, Case{3002, -100, 50, 2, 500, 0},
          Case{3003, 9, 50, 0, 500, 2}, Case{3003, -1, 50, 2, 500, 0}}) {
        reset();
        size_t before = Dropped().size();
        RemoveProp(F, Who, c.PropId, c.Val);
        EXPECT_EQ(std::tuple(Bag.BulletBagVal, Bag.TacVal, Bottle.BloodVolume),
                  std::tuple(c.Bullets, c.Volume, c.Blood))
            << c.PropId << " " << c.Val;
        ASSERT_EQ(Dropped().size() - before, c.Drop ? 1u : 0u) << c.PropId << " " << c.Val;
        if (c.Drop) {
            EXPECT_EQ(Dropped().back(), std::pair(c.PropId, c.Drop));
        }
    }
}

TEST_F(KnapsackTest, DropsItsContentsAtDeath) {
    WeaponUtils::InitDefaultWeapon(F, Who, 1011, 0, -1);
    WeaponUtils::AddWeapon(F, Who, 1021, 7, 99, false, 1);
    WeaponUtils::AddWeapon(F, Who, 1012, 0, 3, false, 2);
    Bottle.BloodVolume = 600; // of 1200 health points
    std::vector<PropInst> drops;
    PropNodeUtils::GetDeathDropProps(F, Who, drops);
    std::vector<std::tuple<int32_t, int32_t, int32_t>> found;
    for (const PropInst& prop : drops) found.emplace_back(prop.PropId, prop.SkinId, prop.Value);
    EXPECT_EQ(found, (std::vector<std::tuple<int32_t, int32_t, int32_t>>{
                         {3001, 0, 10}, {1021, 7, 30}, {1012, 0, 3}, {3002, 0, 500}}));
    EXPECT_EQ(Bottle.BloodVolume, 0);
    EXPECT_EQ(WeaponUtils::WeaponCount(F, Who), 1);
}

TEST_F(KnapsackTest, ThrowsAsFarAsItAims) {
    TacticalPropData& grenade = Edit(TacticalPropConfig::GetData(2001));
    grenade.ConditionId = 0;
    grenade.HorizontalSpeed = 30; // one unit per tick
    grenade.MaxHeight = 4;
    struct Case {
        const char* Name;
        bool IsThrow;
        int32_t RollTime;
        int32_t Touch, Land;
        FixedNum Height, Roll;
    };
    for (const Case& c : {Case{"flies", true, 0, 5, 5, 2, 0}, Case{"rolls", true, 10, 4, 14, FixedNum(8) / 5, 1},
                          Case{"is placed", false, 10, 0, 0, 0, 0}}) {
        grenade.IsThrow = c.IsThrow;
        grenade.RollTime = c.RollTime;
        grenade.RollDistanceRadio = 200;
        Bag.TacId = 2001;
        Bag.TacVal = 2;
        Bag.ThrowDistance = 10;
        F.Get<AvatarTacticalProp>(Who).Direction = {0, FixedNum::Half()};
        EXPECT_EQ(KnapsackSystem::UseTacticalProp(F, Who), grenade.KeepTime);
        EXPECT_EQ(Bag.TacVal, 1);
        for (auto [thrown, prop] : F.All<TacticalProp>()) {
            EXPECT_EQ(prop->LandingTime2 - F.Number(), c.Touch) << c.Name;
            EXPECT_EQ(prop->LandingTime - F.Number(), c.Land) << c.Name;
            EXPECT_LT(Abs(prop->MaxHeight - c.Height), FixedNum::FromRaw(9)) << c.Name;
            EXPECT_LT(Abs(prop->RollDistance - c.Roll), FixedNum::FromRaw(9)) << c.Name;
            EXPECT_EQ(prop->MarkPoint.XZ(), (FixedVector2{0, 5})) << c.Name;
            EXPECT_EQ(F.Get<Pose3D>(thrown).Position.Z, c.IsThrow ? 0 : 5) << c.Name;
            F.Destroy(thrown);
        }
    }
    Bag.TacVal = 0;
    FixedVector2 direction{0, 1};
    EXPECT_FALSE(KnapsackSystem::CheckUseTacticalProp(F, Who, direction));
    Bag.NoCostTacVal = true;
    EXPECT_TRUE(KnapsackSystem::CheckUseTacticalProp(F, Who, direction));
}

TEST_F(KnapsackTest, ComputesTheHealingTime) {
    Damageable& health = F.Get<Damageable>(Who); // at most 1000 + 200; a healing step gives 10 per mille
    EXPECT_EQ(GetRecoveryTick(F, Who), 0);
    health.Health = 970;
    Bottle.BloodVolume = 1000;
    EXPECT_EQ(GetRecoveryTick(F, Who), 3 * 30);
    Bottle.BloodVolume = 12;
    EXPECT_EQ(GetRecoveryTick(F, Who), 30);
}

TEST_F(KnapsackTest, WearsOneDisguise) {
    EXPECT_FALSE(ChangePersonalizeModelIndex(F, Who, "", true));
    EXPECT_FALSE(IsDisguise(F, Who));
    EXPECT_TRUE(ChangePersonalizeModelIndex(F, Who, "", std::string_view("Bush")));
    ASSERT_TRUE(IsDisguise(F, Who));
    EXPECT_EQ(*IsDisguise(F, Who), "Bush");
    EXPECT_TRUE(ChangePersonalizeModelIndex(F, Who, "", false)); // a random one
    EXPECT_NE(*IsDisguise(F, Who), "Bush");
    EXPECT_TRUE(ChangePersonalizeModelIndex(F, Who, "", std::string_view()));
    EXPECT_FALSE(IsDisguise(F, Who));
}

} // namespace
} // namespace sim::tests
