#include <gtest/gtest.h>

#include "sim/actors/falling_system.h"
#include "sim/actors/prop_box_utils.h"
#include "sim/actors/prop_node_utils.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/main_system_drops.h"
#include "sim/match/poison_circle_system_drops.h"
#include "sim/model/falling.h"
#include "sim/model/knapsack.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/prop_box_config.h"
#include "sim/tables/prop_config.h"
#include "tests/sim/battle_fixture.h"

namespace sim::tests {
namespace {

using namespace FrameExtensions;

using Fields = std::array<int32_t, 5>; // of a PropInst
Fields Of(const PropInst& p) { return {p.InstId, p.Picker, p.PropId, p.SkinId, p.Value}; }
std::vector<Fields> Of(const std::vector<PropInst>& props) {
    std::vector<Fields> all;
    for (const PropInst& prop : props) all.push_back(Of(prop));
    return all;
}

struct PropsTest : testing::Test {
    Battle B{{&FallingSystem::Create, &EntityCommandBufferSystem::Create}};
    sim::Frame& F = B.Frame;
    _globals_& G = *F.Global();

    PropsTest() {
        InitProp(F);
        InitPropBox(F);
        F.Allocate(G.FallDict);
        G.PoisonCircleEntity = F.Create(PrototypeConfig::PoisonCirclePrototype);
    }
    PropNode First() const {
        auto nodes = AllPropNode(F)[0];
        return (*nodes.begin()).Value;
    }
    int Nodes() const { return AllPropNode(F)[0].Count() + AllPropNode(F)[1].Count(); }
    std::vector<std::pair<int32_t, int32_t>> Lying() const { // id and value of all props on the map
        std::vector<std::pair<int32_t, int32_t>> found;
        for (const auto& nodes : AllPropNode(F))
            for (auto [id, node] : nodes)
                for (const PropInst& prop : GetAllPropInst(F, node)) found.emplace_back(prop.PropId, prop.Value);
        return found;
    }
    void Wait(int ticks, void (*step)(sim::Frame&)) {
        for (; ticks > 0; --ticks) {
            B.Run();
            step(F);
        }
    }
};

TEST_F(PropsTest, StoresNodesInTwoDictionaries) {
    int32_t first = AddPropNode(F, {1, 2}, PropInst{0, 0, 1011, 0, 7});
    EXPECT_EQ(first, 1);
    PropInst stored = GetPropInstByIndex(F, first, 0);
    EXPECT_EQ(Of(stored), (Fields{1, 0, 1011, 501, 7})); // its own id, the table's skin
    for (int i = 1; i < 700; ++i) ASSERT_NE(AddPropNode(F, {}, PropInst{0, 0, 3001, 0, i}), 0);
    EXPECT_EQ(AllPropNode(F)[0].Count(), 350);

    EXPECT_EQ(AddPropNode(F, {}, PropInst{0, 0, 3001, 0, 1}), 0);
    EXPECT_EQ(Nodes(), 700);
    PropNode* last = GetPropNode(F, 700);
    ASSERT_TRUE(last);
    RemovePropNode(F, *last);
    EXPECT_FALSE(GetPropNode(F, 700));
    EXPECT_EQ(AllPropNode(F)[1].Count(), 349);
    EXPECT_EQ(AddPropNode(F, {}, PropInst{0, 0, 3001, 0, 1}), 702); // the id of the failed attempt is skipped

    GetPropInst(F, first, 1)->Value = -1; // picked up
    EXPECT_FALSE(GetPropInst(F, first, 1));
    EXPECT_FALSE(GetPropNode(F, 0));
    EXPECT_TRUE(GetAllPropInst(F, PropNode()).Empty());
    EXPECT_EQ(Of(GetPropInstByIndex(F, 9999, 0)), Fields{});

    PropNodeUtils::ResetProp(F);
    EXPECT_EQ(Nodes(), 0);
}

TEST_F(PropsTest, PlacesPropsOfTheMatchPhase) {
    auto place = [&] {
        PropNodeUtils::ResetProp(F);
        PropBoxUtils::ResetPropBox(F);
        PropNodeUtils::InitProp(F);
        int free = Nodes();
        PropBoxUtils::InitPropBox(F);
        return std::pair(free, GetAllPropBox(F).Count());
    };
    EXPECT_EQ(place(), std::pair(1, 1)); // the box is only placed for the battle, the prop in both phases
    G.GameBanInteractTick = 0;
    EXPECT_EQ(place(), std::pair(1, 0));
    EXPECT_EQ(First().Vector2, (FixedVector2{6, 6})); // the dot's position plus the item's only point
}

TEST_F(PropsTest, FillsBoxes) {
    EXPECT_EQ(PropBoxUtils::GeneratePropBox(F, {}, 5, {}, 0), 0); // a row without contents
    PropInst extra{0, 0, 1021, 0, 9};
    int32_t box = PropBoxUtils::GeneratePropBox(F, {1, 5, 2}, 5, std::span(&extra, 1), 0);
    ASSERT_EQ(box, 1);
    EXPECT_EQ(GetPropBox(F, box)->SkinId, 5);
    EXPECT_EQ(PropBoxUtils::CheckPropBoxState(F, box), -1);
    const PropNode* node = GetPropNode(F, GetPropBox(F, box)->PropNodeId);
    EXPECT_EQ(node->Vector2, (FixedVector2{1, 2}));
    EXPECT_EQ(GetPropInstByIndex(F, node->NodeId, 0).SkinId, 502);

    PropBoxData& chest = Edit(PropBoxConfig::GetPropBoxData(1));
    chest.Items[0]._Nums = {3, 1};
    chest.Items[0]._Qualitites = {2, 1};
    chest.Items.push_back(chest.Items[0]);
    std::vector<PropInst> props;
    PropBoxUtils::GetProps(F, 1, props);
    EXPECT_EQ(props.size(), 2u); // the row's maximum
    chest._MinCounts = {4, 1};
    chest.Items[0]._Nums = chest.Items[1]._Nums = {1, 1};
    chest._MaxCounts = {1, 1};
    props.clear();
    PropBoxUtils::GetProps(F, 1, props);
    EXPECT_EQ(props.size(), 3u); // both items are drawn once more
    for (const PropInst& prop : props) EXPECT_EQ(prop.Value, prop.PropId == 3001 ? 40 : 0);
}

TEST_F(PropsTest, SplitsAndMergesPiles) {
    Edit(PropConfig::GetPropDataById(3001)).DropVal = 10;
    std::vector<PropInst> drops, split, merged;
    for (PropInst prop : {PropInst{5, 1, 3001, 7, 20}, {0, 0, 1021, 3, 25}, {0, 0, 3001, 0, 5}, {0, 0, 1021, 0, 1}})
        PropNodeUtils::ChangeDropProps(drops, prop);
    ASSERT_EQ(drops.size(), 3u);            // weapons aren't merged
    drops.push_back({0, 0, 3002, 0, 1000}); // the table has no size for its piles
    drops.push_back({0, 0, 3003, 0, 0});
    PropNodeUtils::SplitPile(drops, split);
    EXPECT_EQ(Of(split), (std::vector<Fields>{{0, 0, 3001, 0, 10},
                                              {0, 0, 3001, 0, 10},
                                              {0, 0, 3001, 0, 5},
                                              {0, 0, 1021, 0, 25},
                                              {0, 0, 1021, 0, 1},
                                              {0, 0, 3002, 0, 1000}}));
    PropNodeUtils::MergePile(split, merged);
    EXPECT_EQ(Of(merged), (std::vector<Fields>{
                              {0, 0, 1021, 0, 25}, {0, 0, 1021, 0, 1}, {0, 0, 3002, 0, 1000}, {0, 0, 3001, 0, 25}}));
}

TEST_F(PropsTest, OpensOneBoxPerTickWhileAPlayerIsNear) {
    const int open = 30, fall = PrototypeConfig::FallingPropTime1;
    Edit(PropConfig::GetPropDataById(2001)).IsBurst = true;
    PropInst inside[] = {{0, 0, 1021, 0, 9}, {0, 0, 2001, 0, 1}};
    int32_t a = PropBoxUtils::GeneratePropBox(F, {9, 0, 0}, 1, inside, 0),
            b = PropBoxUtils::GeneratePropBox(F, {9, 0, 1}, 1, inside, 0);
    for (int32_t id : {a, b}) { // remove the random contents
        auto props = F.Resolve(GetPropNode(F, GetPropBox(F, id)->PropNodeId)->Props);
        while (props.Count() > 2) props.RemoveAt(0);
    }
    auto types = [&] { return std::pair(GetPropBox(F, a)->Type, GetPropBox(F, b)->Type); };
    EntityHandle opener = B.Character(0, 1, {9, 0, FixedNum::Half()});
    F.Get<PropNodePicker>(opener).PickRange = 1;
    Wait(1, &MainSystem::CheckPropBoxes);
    EXPECT_EQ(types(), std::pair(0, 0));
    Wait(1, &MainSystem::CheckPropBoxes);
    EXPECT_EQ(types(), std::pair(1, 1));
    Wait(open - 2, &MainSystem::CheckPropBoxes);
    F.Get<Pose3D>(opener).Position = {9, 0, 3};
    Wait(1, &MainSystem::CheckPropBoxes);
    EXPECT_EQ(types(), std::pair(0, 0)); // the player left before the end: opening starts over
    F.Get<Pose3D>(opener).Position = {9, 0, FixedNum::Half()};
    Wait(1, &MainSystem::CheckPropBoxes);

    Wait(open - 1, &MainSystem::CheckPropBoxes);
    F.Get<Pose3D>(opener).Position = {0, 0, 0};
    Wait(1, &MainSystem::CheckPropBoxes);
    EXPECT_EQ(types(), std::pair(2, 1)); // both are due, but only one opens per tick
    Wait(1, &MainSystem::CheckPropBoxes);
    EXPECT_EQ(types(), std::pair(2, 2));

    // The grenade drops out of the box, the rifle stays in it.
    PropBox& box = *GetPropBox(F, a);
    EXPECT_FALSE(box.CanPick);
    EXPECT_EQ(F.Resolve(GetPropNode(F, box.PropNodeId)->Props).Count(), 1);
    EXPECT_FALSE(PropNodeUtils::CheckPickable(F, opener, {9, 0, 0}, *GetPropNode(F, box.PropNodeId)));
    int before = Nodes();
    Wait(fall - 2, &MainSystem::CheckFallProps);
    EXPECT_EQ(Nodes(), before);
    Wait(1, &MainSystem::CheckFallProps);
    EXPECT_EQ(Nodes(), before + 1);
    Wait(1, &MainSystem::CheckFallProps);
    EXPECT_TRUE(F.Resolve(G.FallDict).Empty());
    MainSystem::CheckPropBoxes(F);
    EXPECT_TRUE(box.CanPick);
    EXPECT_TRUE(PropNodeUtils::CheckPickable(F, opener, {9, 0, 0}, *GetPropNode(F, box.PropNodeId)));
    EXPECT_FALSE(PropNodeUtils::CheckPickable(F, opener, {9, 0, -2}, *GetPropNode(F, box.PropNodeId)));
}

TEST_F(PropsTest, DropsPropsAtTheRightTime) {
    struct Case {
        const char* Name;
        int32_t Resource, Delay; // 0: nothing pending
        bool OnRemove, IsRemoved;
        size_t Props;
        bool IsServed;
    };
    for (const Case& c : {Case{"nothing due", 1, 0, false, false, 0, true}, Case{"due", 1, 9, false, false, 1, true},
                          Case{"too late", 1, -9, false, false, 0, false}, Case{"empty", 0, 9, false, false, 0, true},
                          Case{"removed", 1, 0, true, true, 1, true}, Case{"just gone", 1, 0, false, true, 0, true}}) {
        PropNodeUtils::ResetProp(F);
        EntityHandle crate = F.Create();
        F.Set(crate, Pose3D{{1, 0, 1}, FixedQuaternion::Identity()});
        Falling falling;
        falling.FallingId = c.Resource;
        falling.Number = c.Delay ? F.Number() + c.Delay : 0;
        falling.OnRemoveFalling = c.OnRemove;
        falling.Position = {1, 0, 1};
        F.Set(crate, falling);
        if (c.IsRemoved) F.Destroy(crate);
        B.Run();
        if (!c.IsRemoved) {
            EXPECT_EQ(F.Get<Falling>(crate).Number == 0, c.IsServed) << c.Name;
        }
        Wait(PrototypeConfig::FallingPropTime1, &MainSystem::CheckFallProps);
        ASSERT_EQ(Lying().size(), c.Props) << c.Name;
        if (c.Props) {
            EXPECT_EQ(First().Vector2, (FixedVector2{4, 4})) << c.Name;
        }
        F.Destroy(crate);
    }
}

} // namespace
} // namespace sim::tests
