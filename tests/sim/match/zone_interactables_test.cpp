#include <gtest/gtest.h>

#include "sim/actors/transfer_utils.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/interaction_utils.h"
#include "sim/model/grassland.h"
#include "sim/model/machine.h"
#include "sim/tables/interaction_config.h"
#include "tests/sim/match/match_fixture.h"

// Interactables and grasslands of the map. Positions and times are those of the test content.
namespace sim::tests {
namespace {

using namespace FrameExtensions;

struct Zones : testing::Test {
    Match M;
    EntityHandle User;

    void SetUp() override {
        M.StartGame();
        User = M.Character(0, 1);
    }
    void Stand(FixedVector3 position) { M.Frame.Get<Pose3D>(User).Position = position; }
};

TEST_F(Zones, TeleportsCountDownThenFire) {
    const int32_t start = M.Frame.Number();
    EntityHandle friendOfUser = M.Character(1, 1, {FixedNum(10) + FixedNum::Half(), 0, 0});
    M.Character(2, 1, {11, 0, 0}); // exactly on the edge, which is outside
    M.Run();
    EXPECT_EQ(*TryGetTeleportTick(M.Frame, 1), start + 1 + 30);
    M.Frame.Get<Pose3D>(friendOfUser).Position = {};
    M.Run();
    EXPECT_EQ(*TryGetTeleportTick(M.Frame, 1), 0); // all characters have left

    Stand({10, 0, FixedNum::Half()});
    M.Frame.Get<Pose3D>(friendOfUser).Position = {10, 0, 0};
    M.Run(30);
    EXPECT_FALSE(TransferUtils::InTransfer(M.Frame, User));
    M.Run();
    EXPECT_TRUE(TransferUtils::InTransfer(M.Frame, User));
    EXPECT_TRUE(TransferUtils::InTransfer(M.Frame, friendOfUser));
    // Each character gets its own exit, and keeps its offset from the teleporter.
    FixedVector3 a = M.Frame.Get<Transfer>(User).EndPoint, b = M.Frame.Get<Transfer>(friendOfUser).EndPoint;
    EXPECT_EQ(a.X, -10);
    EXPECT_EQ(b.X, -10);
    EXPECT_EQ(a.Z + b.Z, FixedNum(2) + FixedNum::Half());
    M.Run();
    EXPECT_EQ(*TryGetTeleportTick(M.Frame, 1), 0); // the cooldown prevents an immediate second teleport
}

TEST_F(Zones, CountLimitsUsersOfTheFirstExits) {
    auto& data = const_cast<TeleportData&>(InteractionConfig::GetTeleportData(1));
    data.Count = 1;
    Stand({10, 0, 0});
    std::vector<EntityHandle> all = {User, M.Character(1, 2, {10, 0, 0}), M.Character(2, 2, {10, 0, 0})};
    M.Run(31);
    EXPECT_FALSE(TransferUtils::InTransfer(M.Frame, User)); // there are no exits for the others, which is logged
    EXPECT_EQ(*TryGetTeleportTick(M.Frame, 1), 0);

    data.OtherPoints = {{{0, 0, 9}, 1}, {{0, 0, 9}, 1}};
    data.IsEternal = false;
    M.Run(31);
    int32_t first = 0, others = 0;
    for (EntityHandle entity : all) {
        FixedVector3 end = M.Frame.Get<Transfer>(entity).EndPoint;
        first += end.X == -10;
        others += end.Z == 9;
    }
    EXPECT_EQ(first, 1);
    EXPECT_EQ(others, 2);
    EXPECT_EQ(TryGetTeleportTick(M.Frame, 1), nullptr);
}

TEST_F(Zones, BoostersServeOneUserPerCooldown) {
    Stand({0, 0, 10});
    M.Run();
    const int32_t ready = *TryGetBoosterTick(M.Frame, 1);
    EXPECT_EQ(ready, M.Frame.Number() + 90);
    M.Run(89);
    EXPECT_EQ(*TryGetBoosterTick(M.Frame, 1), ready);
    M.Run();
    EXPECT_EQ(*TryGetBoosterTick(M.Frame, 1), ready + 90);
}

TEST_F(Zones, MachinesHaveLimitedUses) {
    Stand({-10, 0, -5});
    M.Run(30);
    EXPECT_EQ(TryGetMachine(M.Frame, 1)->UseCount, 2);
    M.Run();
    EXPECT_EQ(TryGetMachine(M.Frame, 1)->UseCount, 1);
    M.Run(60 + 30 - 1);
    EXPECT_NE(TryGetMachine(M.Frame, 1), nullptr);
    M.Run();
    EXPECT_EQ(TryGetMachine(M.Frame, 1), nullptr);
}

TEST_F(Zones, SpawnersReplaceTakenProps) {
    auto spawned = [&] { return M.Frame.Resolve(M.Frame.Global()->PropSpawnerNodeDict)[1]; };
    M.Run();
    const int32_t first = spawned();
    PropNode* node = GetPropNode(M.Frame, first);
    ASSERT_NE(node, nullptr);
    EXPECT_EQ(GetPropInstByIndex(M.Frame, first, 0).PropId, 3001);
    M.Run(100);
    EXPECT_EQ(spawned(), first);
    RemovePropNode(M.Frame, *node);
    M.Run(60);
    EXPECT_EQ(spawned(), 0);
    M.Run();
    EXPECT_GT(spawned(), first);
}

TEST_F(Zones, GrasslandsDetectCharactersInside) {
    struct {
        FixedVector3 Position;
        int32_t Id;
        bool IsPolygon;
    } cases[] = {
        {{-8, 0, 10}, 1, false}, // exactly on the edge
        {{-8, 0, FixedNum::FromRaw(10 * 65536 + 256)}, 0, false},
        {{12, 0, 0}, 4, false},
        {{-12, 0, -12}, 1, true},
        // Within the radius of the zone, but outside the polygon.
        {{FixedNum(-11) + FixedNum::Half(), 0, -12}, 0, false},
        {{0, 0, -12}, 3, false}, // a temporary grassland that the map doesn't hide
    };
    const AvatarInteraction& interaction = M.Frame.Get<AvatarInteraction>(User);
    for (const auto& c : cases) {
        Stand(c.Position);
        M.Run(3); // grasslands are searched in groups
        EXPECT_EQ(interaction.GrasslandId, c.Id) << ToText(c.Position);
        EXPECT_EQ(interaction.GrasslandIsPolygon, c.IsPolygon) << ToText(c.Position);
    }
}

TEST_F(Zones, SmokeIsATemporaryGrassland) {
    Stand({3, 0, 3});
    SmokeGrass smoke;
    smoke.Duration = 10;
    smoke.Radius = 1;
    smoke.Pos = {3, 0, 3};
    const int32_t id = InteractionSystem::CreateSmokeGrass(M.Frame, smoke);
    EXPECT_EQ(id, 5); // after the ids of the map's grasslands
    EXPECT_EQ(InteractionSystem::CreateSmokeGrass(M.Frame, smoke), 6);
    const AvatarInteraction& interaction = M.Frame.Get<AvatarInteraction>(User);
    M.Run(9);
    EXPECT_EQ(interaction.GrasslandId, id);
    EXPECT_TRUE(InteractionSystem::ShowGrassland(M.Frame, id));
    M.Run();
    EXPECT_EQ(interaction.GrasslandId, 0);
    EXPECT_FALSE(InteractionSystem::ShowGrassland(M.Frame, id));
}

} // namespace
} // namespace sim::tests
