#include <gtest/gtest.h>

#include "sim/actors/prop_utils.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/common_ex_props.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/env_info.h"
#include "sim/model/events.h"
#include "sim/model/kda.h"
#include "sim/model/systems.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/setup/system_makers.h"
#include "sim/tables/prop_config.h"
#include "tests/sim/battle_fixture.h"

namespace sim {

namespace tests {
namespace {

// Calls StealProp for every character, as CombatFsmSystem does in the game.
struct StealFilter {
    EntityHandle Entity;
    PropNodePicker* Picker;
};
struct StealSystem : MainThreadFilterSystem<StealFilter> {
    StealSystem() : MainThreadFilterSystem<StealFilter>("StealSystem") {}
    void Update(sim::Frame& frame, StealFilter& filter) override { PropUtils::StealProp(frame, filter.Entity); }
    static std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<StealSystem>(); }
};

// Characters that perceive the map's first eight prop nodes. Picking up a pistol takes them 2 ticks, a rifle 4.
struct Scene {
    Battle B;
    sim::Frame& F = B.Frame;

    explicit Scene(int threads = 1)
        : B({&PickSystemMutiThread::Create, &PickSystemMainThread::Create, &StealSystem::Create,
             &EntityCommandBufferSystem::Create},
            threads) {
        FrameExtensions::InitProp(F);
        FrameExtensions::InitPropBox(F);
        F.Global()->IsPickCost = true;
    }
    EntityHandle Picker(int player, bool isAuto = true) {
        EntityHandle e = B.Character(player, player + 1);
        PropNodePicker& picker = F.Get<PropNodePicker>(e);
        WeaponUtils::InitDefaultWeapon(F, e, 1011, 0, -1);
        picker.PickRange = 2;
        picker.IsAutoPickUp = isAuto;
        F.Get<ReplenishBlood>(e).BloodMaxVal = 1000;
        EnvInfo& env = *F.Add<EnvInfo>(e);
        if (!env.EnvPropInfoDict) F.Allocate(env.EnvPropInfoDict);
        EnvPropInfo known;
        known.Valid = INT32_MAX;
        known.Count = 8;
        known.Props = {1, 2, 3, 4, 5, 6, 7, 8};
        F.Resolve(env.EnvPropInfoDict)
            .Set(CommonEx::GenEnvPropQueryId(e, 10, PropBoxState::All, ECollectPropType::All), known);
        return e;
    }
    int32_t Drop(int32_t propId, int32_t val, FixedVector2 point = {}) { // returns the id of both the node and the prop
        return FrameExtensions::AddPropNode(F, point, PropInst{0, 0, propId, 0, val});
    }
    const PropInst* Lying(int32_t id) { return FrameExtensions::GetPropInst(F, id, id); }
    int Picks(EntityHandle e) { return F.Resolve(F.Get<PropNodePicker>(e).PickInfos).Count(); }
    std::pair<int32_t, int32_t> Weapons(EntityHandle e) {
        const WeaponContainer& w = F.Get<WeaponContainer>(e);
        return {w.First.WeaponId, w.Second.WeaponId};
    }
};

struct PickTest : testing::Test, Scene {};

TEST_F(PickTest, PicksUpOnlyWhileStandingStill) {
    EntityHandle who = Picker(0);
    int32_t pistol = Drop(1011, 5), rifle = Drop(1021, 9), blood = Drop(3002, 300), far = Drop(1021, 9, {3, 0});
    Drop(3001, 10); // ammunition is never picked up automatically
    F.Get<Movable>(who).MoveSpeed = FixedNum::Smallest();
    B.Run();
    EXPECT_EQ(Picks(who), 0);
    F.Get<Movable>(who).MoveSpeed = 0;
    B.Run();
    EXPECT_EQ(Picks(who), 2); // the health, which takes no time, has been picked up
    EXPECT_EQ(F.Get<ReplenishBlood>(who).BloodVolume, 300);
    EXPECT_FALSE(FrameExtensions::GetPropNode(F, blood));
    EXPECT_EQ(Lying(pistol)->Picker, 1);
    B.Run(2);
    EXPECT_EQ(Weapons(who), std::pair(1011, 0));
    B.Run(2);
    EXPECT_EQ(Weapons(who), std::pair(1011, 1021));
    EXPECT_FALSE(FrameExtensions::GetPropNode(F, rifle));
    B.Run(9);
    EXPECT_TRUE(Lying(far));
    EXPECT_EQ(Picks(who), 0);
}

TEST_F(PickTest, CountsAPropOnce) {
    EntityHandle who = Picker(0);
    int32_t& blood = F.Get<ReplenishBlood>(who).BloodVolume;
    blood = 800;
    int32_t brew = Drop(3002, 300);
    B.Run();
    ASSERT_TRUE(Lying(brew));
    EXPECT_EQ(Lying(brew)->Value, 100);
    blood = 0;
    B.Run();
    EXPECT_FALSE(Lying(brew));
    EXPECT_EQ(blood, 100);
    EXPECT_EQ(F.Get<KdaRecord>(who).CurrData.PickCount, 1);
}

TEST_F(PickTest, TheFirstToCompleteGetsAProp) {
    PropConfig::PickMinCost1 = 3;
    EntityHandle first = Picker(0), second = Picker(1);
    int32_t pistol = Drop(1011, 5);
    B.Run();
    EXPECT_EQ(Lying(pistol)->Picker, 2);
    B.Run(2);
    F.Get<CombatFsm>(second).State = CombatState::Attack; // pauses its picks
    B.Run();
    EXPECT_EQ(Weapons(first).first, 1011);
    EXPECT_EQ(Picks(second), 1);
    F.Get<CombatFsm>(second).State = CombatState::Idle;
    B.Run();
    EXPECT_EQ(Picks(second), 0);
    EXPECT_EQ(Weapons(second).first, 0);
}

TEST_F(PickTest, DeathCancelsPicks) {
    EntityHandle dying = Picker(0), leaving = Picker(1);
    int32_t rifle = Drop(1021, 5);
    B.Run();
    EXPECT_EQ(Lying(rifle)->Picker, 2);
    F.Get<CombatFsm>(dying).State = CombatState::Death;
    B.Run();
    EXPECT_EQ(Lying(rifle)->Picker, 1);
    F.Destroy(leaving);
    EXPECT_EQ(Lying(rifle)->Picker, 0);
}

TEST_F(PickTest, PicksUpPropsOnCommand) {
    EntityHandle who = Picker(0, false);
    int32_t rifle = Drop(1021, 5), grenade = Drop(2001, 1);
    auto pick = [&](int32_t node) {
        auto& command = B.Send<CommandPickProp>(0);
        command.NodeId = command.InstId = node;
    };
    pick(rifle);
    B.Run(5);
    EXPECT_EQ(Weapons(who).first, 1021);
    pick(grenade);
    B.Run();
    EXPECT_EQ(F.Get<Knapsack>(who).TacId, 2001);
    EXPECT_EQ(F.Get<PropNodePicker>(who).NodeId, grenade);
    F.Get<CombatFsm>(who).State = CombatState::Attack;
    B.Run();
    EXPECT_EQ(F.Get<PropNodePicker>(who).NodeId, 0);
}

TEST_F(PickTest, ChoosesTheBestFirst) {
    Edit(PropConfig::GetPropDataById(1021)).PickGrade = 2;
    Edit(PropConfig::GetPropDataById(3002)).PickGrade = 1;
    EntityHandle who = Picker(0);
    for (auto [propId, val] : {std::pair(3002, 100), {1011, 1}, {3002, 300}, {1021, 1}, {1012, 1}, {3002, 200}})
        Drop(propId, val);
    auto ids = [](const std::vector<AutoPickPropData>& list) {
        std::vector<int32_t> found;
        for (const auto& each : list) found.push_back(each.InstId);
        return found;
    };
    std::vector<AutoPickPropData> list, rest;
    PropUtils::CheckPickProp(F, who, list, &rest);
    EXPECT_EQ(ids(list), (std::vector{4, 3, 6, 1, 5, 2})); // by grade; among equal weapons the last comes first
    PropUtils::CheckAutoPick(F, who, list);
    EXPECT_EQ(ids(list), (std::vector{4, 2, 3, 6, 1})); // two slots are free

    WeaponUtils::AddWeapon(F, who, 1011, 0, 1, false, 1);
    WeaponUtils::AddWeapon(F, who, 1021, 0, 1, false, 2);
    F.Get<ReplenishBlood>(who).BloodVolume = 1000;
    for (auto [slot, chosen] : {std::pair(0, std::vector<int32_t>()), {1, {5}}, {2, {5}}}) {
        F.Get<WeaponContainer>(who).CurIndex = slot;
        PropUtils::CheckAutoPick(F, who, list);
        EXPECT_EQ(ids(list), chosen) << slot; // the pistol's next level, unless the default weapon is in hand
    }
    PropUtils::CheckPickProp(F, who, list, &rest);
    EXPECT_EQ(ids(list), (std::vector{5}));
    EXPECT_EQ(rest.size(), 5u);
}

TEST_F(PickTest, StealsAtIntervals) {
    PropConfig::StealPropInterval1 = 20;
    PropConfig::StealPropDistance1 = 5;
    EntityHandle who = Picker(0, false);
    int32_t far = Drop(1021, 5, {0, 6});
    B.Run(20);
    EXPECT_EQ(Weapons(who).first, 0);
    F.Get<PropNodePicker>(who).IsOpenSteal = true;
    B.Run(20);
    EXPECT_EQ(Weapons(who).first, 1021);
    EXPECT_FALSE(Lying(far));
    auto stolen = B.Raised<EventOnStealProp>();
    ASSERT_EQ(stolen.size(), 1u);
    EXPECT_EQ((stolen[0]->Tick - who.Index) % 20, 0);
    EXPECT_EQ(stolen[0]->EffectInst.Direction, (FixedVector3{0, 0, -1}));
}

TEST(PickThreads, GiveTheSameFrame) {
    auto run = [](int threads) {
        Scene s(threads);
        for (int player = 0; player < 20; ++player) s.Picker(player);
        for (int i = 0; i < 8; ++i) s.Drop(i % 2 ? 1011 : 1021, i);
        std::vector<uint64_t> sums;
        for (int tick = 0; tick < 8; ++tick) {
            s.B.Run();
            sums.push_back(s.F.Checksum());
        }
        EXPECT_FALSE(s.Lying(1));
        return sums;
    };
    EXPECT_EQ(run(1), run(4));
}

} // namespace
} // namespace tests
} // namespace sim
