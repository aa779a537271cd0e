#include <gtest/gtest.h>

#include "lockstep/frame/core_systems.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/prop_node_ex.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "tests/sim/battle_fixture.h"

namespace sim::tests {
namespace {

using namespace PropNodeEx;
using Mask = ECollectPropType;

struct PropQueriesTest : testing::Test {
    Battle B{{&EntityCommandBufferSystem::Create, &CreatePhysicsSystem3D}};
    sim::Frame& F = B.Frame;
    EntityHandle Bot = B.Character(0, 1);

    PropQueriesTest() {
        FrameExtensions::InitProp(F);
        FrameExtensions::InitPropBox(F);
        WeaponUtils::InitDefaultWeapon(F, Bot, 1011, 0, -1);
        F.Get<ReplenishBlood>(Bot).BloodMaxVal = 1000;
    }
    int32_t Drop(int32_t propId, FixedVector2 point, int32_t box = 0) {
        return FrameExtensions::AddPropNode(F, point, PropInst{0, 0, propId, 0, 5}, box);
    }
    int32_t Box(FixedVector2 point, int32_t type, bool canPick) { // returns the node id
        int32_t inst = F.PropBoxId(), node = Drop(3001, point, inst);
        FrameExtensions::AddPropBox(F, 1, inst, point, node, 0);
        FrameExtensions::GetPropBox(F, inst)->Type = type;
        FrameExtensions::GetPropBox(F, inst)->CanPick = canPick;
        return node;
    }
    int32_t Nearest(Mask mask, FixedNum range = 20, bool ignoreCollecting = false) {
        return GetNearestProp(F, Bot, range, mask, false, ignoreCollecting, false).NodeId;
    }
    int32_t NearestBox(PropBoxState state) { return GetNearestPropBox(F, Bot, 20, 5, state, false, false).NodeId; }
    int32_t Needed(FixedNum range = 20) { return GetNecessaryProp(F, Bot, range, false, false).NodeId; }
};

TEST_F(PropQueriesTest, FindsTheNearestUsefulProp) {
    int32_t bullets = Drop(3001, {2, 0}), rifle = Drop(1021, {0, 3}), same = Drop(1021, {0, -3}),
            grenade = Drop(2001, {4, 0});
    EXPECT_EQ(Nearest(Mask::All), bullets);
    EXPECT_EQ(Nearest(Mask::Weapon), rifle); // same distance as the other one, but created earlier
    EXPECT_EQ(Nearest(Mask::Weapon, 2), 0);
    EXPECT_EQ(Nearest(Mask::TacticalProp), grenade);
    EXPECT_EQ(Nearest(Mask::Armor | Mask::EnhancedCard), 0);
    FrameExtensions::GetPropInst(F, rifle, rifle)->Picker = 1;
    EXPECT_EQ(Nearest(Mask::Weapon, 20, true), same);
    F.Get<Knapsack>(Bot).BulletBagVal = 100;
    F.Get<Knapsack>(Bot).TacId = 2002;
    EXPECT_EQ(Nearest(Mask::BulletBag | Mask::TacticalProp), 0);

    int32_t closed = Box({6, 0}, 0, false);
    Box({5, 0}, 2, true);
    EXPECT_EQ(Nearest(Mask::BulletBag), closed); // the content of a closed box is unknown
}

TEST_F(PropQueriesTest, PrefersWeapons) {
    EXPECT_EQ(Needed(), 0);
    int32_t bullets = Drop(3001, {1, 0});
    EXPECT_EQ(Needed(), bullets);
    int32_t grenade = Drop(2001, {2, 0});
    EXPECT_EQ(Needed(), grenade);
    Drop(1021, {5, 0});
    int32_t nearer = Drop(1021, {4, 0});
    Drop(3001, {1, 1});
    EXPECT_EQ(Needed(), nearer);
    EXPECT_EQ(Needed(3), grenade);
}

TEST_F(PropQueriesTest, FindsBoxesByState) {
    Drop(3001, {1, 0});
    int32_t opened = Box({2, 0}, 2, true), closed = Box({3, 0}, 1, false);
    EXPECT_EQ(NearestBox(PropBoxState::All), opened);
    EXPECT_EQ(NearestBox(PropBoxState::Opened), opened);
    EXPECT_EQ(NearestBox(PropBoxState::Unopened), closed);
}

} // namespace
} // namespace sim::tests
