#include <gtest/gtest.h>

#include <limits>
#include <set>

#include "common/errors.h"
#include "sim/model/npc_spawn.h"
#include "sim/model/poison_circle.h"
#include "sim/model/qrandom.h"
#include "sim/tables/airdrop_config.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/interaction_config.h"
#include "sim/tables/npc_spawn_config.h"
#include "sim/tables/poison_circle_config.h"
#include "sim/tables/prop_box_config.h"
#include "sim/tables/prop_dot_config.h"
#include "sim/tables/quality_config.h"
#include "sim/tables/way_point_config.h"
#include "tests/sim/tables/tables_frame.h"

namespace sim::tests {
namespace {

TEST(TablesScene, InsidePolygonsAndCircles) {
    const FixedVector2 square[] = {{0, 0}, {10, 0}, {10, 10}, {0, 10}}, diamond[] = {{0, 5}, {5, 0}, {10, 5}, {5, 10}};
    const FixedNum fiveAndAHalf = FixedNum(5) + FixedNum::Half();
    const struct {
        std::span<const FixedVector2> Corners;
        FixedVector2 Point;
        bool Inside;
    } cases[] = {
        {square, {5, 5}, true},
        {square, {5, 0}, true},
        {square, {5, 10}, false},
        {square, {0, 5}, false},
        {square, {10, 5}, false},
        {square, {5, -1}, false},
        {diamond, {5, 5}, false}, // has the same X as two corners
        {diamond, {fiveAndAHalf, 5}, true},
    };
    for (const auto& each : cases) {
        EXPECT_EQ(InteractionConfig::CheckIn(each.Corners, each.Point), each.Inside) << ToText(each.Point);
        std::vector<LineData> lines;
        for (size_t i = 0; i < 4; ++i) lines.push_back({each.Corners[i], each.Corners[(i + 1) % 4]});
        EXPECT_EQ(InteractionConfig::IntersectionIsSingular(lines, each.Point), each.Inside) << ToText(each.Point);
    }
    EXPECT_TRUE(InteractionConfig::CheckCircularIn({1, 1}, {4, 5}, 5));
    EXPECT_FALSE(InteractionConfig::CheckCircularIn({1, 1}, {4, 5}, FixedNum::FromRaw(5 * 65536 - 1)));
}

TEST(TablesScene, GrasslandsAreGrouped) {
    TableFrame t;
    ASSERT_NE(InteractionConfig::GetCGList(0), nullptr);
    EXPECT_EQ(InteractionConfig::GetCGList(0)->size(), 2u); // the first and the fourth one
    EXPECT_EQ(InteractionConfig::GetCGList(2)->front()->Id, 3);
    EXPECT_EQ(InteractionConfig::GetCGList(3), nullptr);
    EXPECT_EQ(InteractionConfig::GetPGList(1), nullptr);
}

TEST(TablesScene, TeleportersHaveACooldown) {
    TableFrame t; // cooldown: 60 ticks, 30 while moving
    const struct {
        int32_t Elapsed;
        bool Moving, Can;
    } cases[] = {{45, false, false}, {45, true, true}, {30, true, false}, {60, false, true}};
    t.Frame.Core().Number = 1000;
    EXPECT_TRUE(InteractionConfig::CanTriggerTeleporter(t.Frame, 0, false));
    for (const auto& each : cases)
        EXPECT_EQ(InteractionConfig::CanTriggerTeleporter(t.Frame, 1000 - each.Elapsed, each.Moving), each.Can);
}

// A copy of the frame's generator predicts its numbers.
TEST(TablesScene, TeleportExitsRepeatOnlyWhenAllAreUsed) {
    TableFrame t;
    const std::vector<TeleportPointData> exits = {{{1, 0, 0}, 5}, {{2, 0, 0}, 0}, {{3, 0, 0}, 5}};
    for (int i = 0; i < 50; ++i) {
        SessionRandom copy = t.Frame.Rng();
        std::vector<TeleportPointData> work;
        std::vector<FixedVector3> points;
        EXPECT_TRUE(InteractionConfig::GetTeleportOutPoints(t.Frame, exits, work, points, 1));
        EXPECT_EQ(points[0].X, copy.Next(0, 10) <= 5 ? FixedNum(1) : FixedNum(3));
        EXPECT_EQ(copy.State, t.Frame.Rng().State);
        EXPECT_TRUE(InteractionConfig::GetTeleportOutPoints(t.Frame, exits, work, points, 5));
        ASSERT_EQ(points.size(), 5u);
        EXPECT_EQ(points[0].X + points[1].X + points[2].X, FixedNum(6));
        EXPECT_FALSE(points[3] == points[4]);
    }
    std::vector<TeleportPointData> work;
    std::vector<FixedVector3> points;
    EXPECT_FALSE(InteractionConfig::GetTeleportOutPoints(t.Frame, {}, work, points, 1));
}

TEST(TablesScene, WeightedDraws) {
    TableFrame t;
    using Pairs = std::vector<int32_t>;
    for (int i = 0; i < 50; ++i) {
        SessionRandom copy = t.Frame.Rng();
        EXPECT_EQ(PropDotConfig::GetCount(t.Frame, Pairs{4, 3, 8, 1}), copy.Next(0, 4) < 3 ? 4 : 8);
        EXPECT_EQ(copy.State, t.Frame.Rng().State);
        EXPECT_EQ(PropDotConfig::GetCount(t.Frame, Pairs{7, 0, 9, 5}), 9);
        EXPECT_EQ(QualityConfig::GetQualityId(t.Frame, Pairs{7, 0, 8, 5}), 8);
    }
    EXPECT_EQ(PropDotConfig::GetCount(t.Frame, Pairs{}), 0);

    std::vector<int32_t> three = QualityConfig::GetResourceByQualityId(t.Frame, 3, 1);
    EXPECT_EQ(std::set<int32_t>(three.begin(), three.end()), (std::set<int32_t>{1021, 2001, 3001}));
    EXPECT_EQ(QualityConfig::GetResourceByQualityId(t.Frame, 4, 1).size(), 4u); // more than there are, so props repeat
    std::vector<PropInfo> props;
    QualityConfig::GetTempResourceByQualityId(t.Frame, props, 2, 2, 5);
    ASSERT_EQ(props.size(), 2u);
    EXPECT_EQ(props[0].Val + props[1].Val, 40);
    QualityConfig::GetTempResourceByQualityId(t.Frame, props, 2, 2, 2); // the list already has limitCount props
    EXPECT_EQ(props.size(), 2u);
}

TEST(TablesScene, DrawsEndWhenNothingCanBeDrawn) {
    TableFrame t;
    QualityData data;
    data._weights = {5, 0, 6, 0};
    std::vector<int32_t> list;
    QualityConfig::GetResourceByQuality(t.Frame, 3, list, data);
    EXPECT_TRUE(list.empty());
    std::vector<int32_t> ids{1};
    PropBoxConfig::GetPropBoxIdList(t.Frame, 5, ids, {{1, 0, 1, 9}});
    EXPECT_EQ(ids.size(), 1u);
}

TEST(TablesScene, LootBoxesAreLimitedByTheSumOfAllMaxima) {
    TableFrame t;
    std::vector<PropBoxRData> entries;
    const int32_t groups[] = {1, 10, 1, 2, 2, 0, 1, 1};
    PropBoxConfig::GetPropBoxRList(groups, entries);
    ASSERT_EQ(entries.size(), 2u);
    std::vector<int32_t> ids{1, 2};
    PropBoxConfig::GetPropBoxIdList(t.Frame, 9, ids, entries);
    EXPECT_EQ(ids, (std::vector<int32_t>{1, 2, 1})); // the limit is 3, the sum of all Max, even for a single box
    const ArgumentValue values[] = {FixedNum(1), FixedNum(10), FixedNum(1), FixedNum(2)};
    EXPECT_EQ(PropBoxConfig::GetPropBoxRData(values, 1).Max, 2);
    EXPECT_EQ(PropBoxConfig::GetPropBoxRData(values, 3).Max, 0);
}

TEST(TablesScene, SpawnGroupsRepeatOnlyWhenAllAreUsed) {
    TableFrame t;
    std::vector<int32_t> used{1, 2};
    EXPECT_EQ(BirthConfig::GetRandomGroupId(t.Frame, used), 3);
    EXPECT_EQ(used.size(), 2u);
    used.push_back(3);
    int32_t id = BirthConfig::GetRandomGroupId(t.Frame, used);
    EXPECT_TRUE(id >= 1 && id <= 3);
    EXPECT_TRUE(used.empty());
    std::vector<const BirthGroupData*> candidates{&BirthConfig::GetData(2)};
    EXPECT_EQ(BirthConfig::GetRandomGroupId(t.Frame, used, &candidates), 2);
    used = {0, 2};
    EXPECT_EQ(BirthConfig::GetRandomPointIndex(t.Frame, used, 1), 1);
    EXPECT_EQ(BirthConfig::GetPoint(7, 0), FixedVector2());
    EXPECT_THROW(BirthConfig::GetPoint(1, 3), common::ArgumentOutOfRangeError);
}

struct Circle : TableFrame {
    EntityHandle Entity = Frame.Create();
    explicit Circle(FixedVector3 position, FixedNum radius) {
        Frame.Set(Entity, Pose3D{position, FixedQuaternion::Identity()});
        PoisonCircle circle;
        circle.CurrRadius = radius;
        Frame.Set(Entity, circle);
        Frame.Global()->PoisonCircleEntity = Entity;
        Frame.Allocate(Frame.Global()->NpcSpawnLookupList);
        Frame.Allocate(Frame.Global()->NpcSpawnList);
        Frame.Allocate(Frame.Global()->NpcSpawnCheckPoints);
    }
};

TEST(TablesScene, SafeSpawnGroupsAreInsideTheCircle) {
    std::vector<const BirthGroupData*> list;
    TableFrame none;
    EXPECT_FALSE(BirthConfig::GetGroups(none.Frame, list, true));
    EXPECT_TRUE(BirthConfig::GetGroups(none.Frame, list, false));
    EXPECT_EQ(list.size(), 3u);

    // The distance to the first group is 5, from 3 and 4.
    Circle rim({7, 0, 6}, 5), inside({7, 0, 6}, FixedNum::FromRaw(5 * 65536 - 1));
    list.clear();
    EXPECT_TRUE(BirthConfig::GetGroups(rim.Frame, list, true));
    ASSERT_EQ(list.size(), 1u);
    EXPECT_EQ(list[0]->Id, 1);
    list.clear();
    EXPECT_TRUE(BirthConfig::GetGroups(inside.Frame, list, true));
    EXPECT_TRUE(list.empty());
}

TEST(TablesScene, AirDropPointsMustBeStrictlyInside) {
    TableFrame t;
    std::vector<AirdropPoint> points;
    AirdropConfig::GetAirDropPointsInCircleArea({}, 10, points); // the third point is exactly 10 away
    ASSERT_EQ(points.size(), 2u);
    AirdropConfig::GetAirDropPointsInCircleArea({-6, 50, -8}, 1, points); // the height is ignored
    EXPECT_EQ(points.back().Id, 3);
}

TEST(TablesScene, SafePointOfTheNextCircle) {
    Circle t({}, 20);
    EntityHandle entity = t.Frame.Create();
    t.Frame.Set(entity, Pose3D{{3, 0, 4}, FixedQuaternion::Identity()});
    EXPECT_EQ(PoisonCircleConfig::GetSafePoint(t.Frame, entity, {}), (FixedVector3{3, 0, 4})); // already safe
    t.Frame.Get<PoisonCircle>(t.Entity).CurrIndex = 5;
    EXPECT_EQ(PoisonCircleConfig::GetSafePoint(t.Frame, entity, {}), FixedVector3());
    EXPECT_EQ(PoisonCircleConfig::GetFinalCircleRadius(), FixedNum(5));
    EXPECT_EQ(PoisonCircleConfig::GetMaxIndex(), 1);
}

TEST(TablesScene, PatrolPathsEndAtTheFirstBrokenLink) {
    TableFrame t;
    EXPECT_EQ(WayPointConfig::GetWayPointPath(0).WayPoints, (std::vector<int32_t>{0, 1, 2}));
    EXPECT_EQ(WayPointConfig::GetWayPointPath(0).GetWayPointIndex(2), 2);
}

TEST(TablesScene, NpcSpawnsAreSortedByTick) {
    Circle t({}, 20);
    SessionRandom copy = t.Frame.Rng();
    NpcSpawnConfig::InitNpcSpawn(t.Frame);
    auto spawns = t.Frame.Resolve(t.Frame.Global()->NpcSpawnList);
    ASSERT_EQ(spawns.Count(), 4);
    copy.Next(0, 1); // the number of NPCs is drawn first
    int32_t tick = copy.Next(300, 600);
    EXPECT_EQ(spawns[0].Spawn, 100);
    EXPECT_EQ(spawns[3].Spawn, tick);
    EXPECT_EQ(spawns[3].Live, 900);
    EXPECT_EQ(spawns[0].Live, std::numeric_limits<int32_t>::max());
    EXPECT_EQ(std::max(spawns[2].PathId, spawns[3].PathId), 0); // one path for two NPCs: the second has none
    EXPECT_EQ(std::min(spawns[2].PathId, spawns[3].PathId), -1);
    EXPECT_EQ(t.Frame.Resolve(t.Frame.Global()->NpcSpawnCheckPoints).Count(), 1); // both rows drew the same tick
    EXPECT_FALSE(NpcSpawnConfig::GetNpcSpawnData(1).SpawnWeights[0].IsPicked);
    EXPECT_EQ(NpcSpawnConfig::GetActionWeight(ActionType::Aim), 5);
    EXPECT_EQ(NpcSpawnConfig::GetActionWeight(ActionType::Grass), 0);

    GNpcSpawn a, b;
    a.Position = {0, 0, FixedNum::Half()};
    EXPECT_EQ(NpcSpawnConfig::SortNpcSpawn(a, b), 0); // differences below 1 are rounded down
    EXPECT_EQ(NpcSpawnConfig::SortNpcSpawn(b, a), -1);
    a.Spawn = 5;
    EXPECT_EQ(NpcSpawnConfig::SortNpcSpawn(a, b), 5);
}

TEST(TablesScene, NpcsWithoutAPositionGetAnUnusedAirDropPoint) {
    Circle t({}, 10); // contains points 1 and 2
    EntityHandle npc = t.Frame.Create();
    t.Frame.Set(npc, QRandom::CreateTemp(5));
    std::set<int32_t> indexes;
    for (int i = 0; i < 2; ++i) {
        int32_t index = -1;
        FixedVector3 point = NpcSpawnConfig::GetSpawnNpcPoint(t.Frame, npc, &index);
        EXPECT_EQ(AirdropConfig::AllPoints()[size_t(index)].Point, point);
        indexes.insert(index);
    }
    EXPECT_EQ(indexes, (std::set<int32_t>{0, 1}));
    int32_t index = 7; // all points are used now, so any is chosen; a given index stays unchanged
    NpcSpawnConfig::GetSpawnNpcPoint(t.Frame, npc, &index);
    EXPECT_EQ(index, 7);
}

} // namespace
} // namespace sim::tests
