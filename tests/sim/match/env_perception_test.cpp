#include <gtest/gtest.h>

#include "lockstep/frame/core_systems.h"
#include "lockstep/math/conversions.h"
#include "lockstep/physics/physics.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/common_ex_fruit.h"
#include "sim/match/common_ex_props.h"
#include "sim/match/common_ex_targets.h"
#include "sim/match/common_ex_widgets.h"
#include "sim/match/env_info_system.h"
#include "sim/match/env_query_system.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/physics_query_system.h"
#include "sim/model/fov_obstacle.h"
#include "sim/model/physics_query.h"
#include "sim/model/systems.h"
#include "sim/tables/birth_config.h"
#include "tests/sim/battle_fixture.h"
#include "tests/sim/box_map.h"

namespace sim::tests {
namespace {

using namespace CommonEx;
using namespace EnvInfoSystem;

// A bush at X = -4 and a wall at Z = 5. The observer stands at the origin, with a weapon range of 16.
const SimMap& BushAndWall() {
    static const SimMap map = [] {
        SimMap m = BoxMap({{-4, 0, 0.5, 3}, {0, 5, 3, 0.5}});
        m.Layers = {"Fov"};
        m.StaticColliders[1].Layer = "Fov";
        AssetRegistry none;
        m.Loaded(none);
        return m;
    }();
    return map;
}

// Runs after all other queries are registered, so the index of its query is their number.
struct QueryCounter : MainThreadSystem {
    static inline int s_count = 0;
    QueryCounter() : MainThreadSystem("QueryCounter") {}
    void Update(sim::Frame& frame) override { s_count = frame.Context().Physics().AddLineQuery(frame, {}, {0, 1, 0}); }
    static std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<QueryCounter>(); }
};

struct EnvTest : testing::Test {
    Battle B{{&EnvQuerySystem::Create, &PhysicsQuerySystem::Create, &QueryCounter::Create, &CreatePhysicsSystem3D,
              &EnvInfoSystem::Create},
             1,
             &BushAndWall()};
    sim::Frame& F = B.Frame;
    EntityHandle Self = B.Character(0, 1);

    EnvTest() {
        F.Add<EnvInfo>(Self);
        F.Add<PhysicsQuery>(Self);
        WeaponUtils::InitDefaultWeapon(F, Self, 1021, 0, -1);
        FrameExtensions::InitProp(F);
        FrameExtensions::InitPropBox(F);
    }
    EntityHandle Put(int32_t squad, FixedVector3 position, ObstacleType type = ObstacleType::Role) {
        EntityHandle e = B.Character(-1, squad, position);
        F.Get<Obstacle>(e) = {squad, type};
        return e;
    }
    EntityHandle Nearest(SearchType type = SearchType::Player, int32_t mark = 0) {
        return GetNearestTarget(F, Self, Self, type, 20, StealthType::Default, PeculiarType::Ignore, mark, false);
    }
    std::vector<EnvEntity> Known(EnvEntityType type, StealthType stealth = StealthType::Default,
                                 PeculiarType peculiar = PeculiarType::Ignore, FixedNum range = 20) {
        std::vector<EnvEntity> list;
        GetEnvRangeEntities(F, Self, type, range, list, true, stealth, peculiar, true);
        return list;
    }
};

TEST_F(EnvTest, ResultsArriveInTheNextTickAndExpire) {
    EntityHandle enemy = Put(2, {8, 0, 0});
    EXPECT_FALSE(Nearest()); // requests the query
    B.Run();
    int32_t cast = F.Number();
    EXPECT_EQ(GetNearEnemiesCount(F, Self, Self, StealthType::Default, PeculiarType::Ignore), 1);
    EXPECT_FALSE(Nearest()); // listed, but its line of sight isn't tested yet
    B.Run();
    EXPECT_EQ(Nearest(), enemy);

    EntityHandle nearer = Put(2, {5, 0, 0});
    B.Run(cast + 9 - F.Number());
    EXPECT_EQ(Nearest(), enemy); // cached results stay unchanged until they expire
    B.Run();
    EXPECT_EQ(Nearest(), enemy); // outdated: still returned, but requested again
    B.Run(2);
    EXPECT_EQ(Nearest(), nearer);

    auto records = F.Resolve(F.Get<EnvInfo>(Self).EnvEntityInfoDict);
    B.Run(cast + 11 + 40 - F.Number());
    EXPECT_EQ(records.Count(), 1);
    B.Run();
    EXPECT_EQ(records.Count(), 0);
}

TEST_F(EnvTest, WallsDontBlockSightButBushesDo) {
    struct Case {
        FixedVector3 Position;
        bool HasHit, InFov;
        double Ray, Extra;
    };
    for (const Case& c : {Case{{10, 0, 0}, false, true, 1, 1}, Case{{20, 0, 0}, false, true, 0.8, 0.5},
                          Case{{0, 0, 9}, true, true, 0.5, 0.5}, Case{{-9, 0, 0}, true, false, 3.5 / 9, 5.5 / 9}}) {
        EntityHandle enemy = Put(2, c.Position);
        WeaponUtils::InitDefaultWeapon(F, enemy, 1011, 0, -1); // range of 10
        Known(EnvEntityType::Enemy);
        B.Run(2);
        std::vector<EnvEntity> list = Known(EnvEntityType::Enemy);
        ASSERT_EQ(list.size(), 1u);
        EXPECT_EQ(list[0].HasHit, c.HasHit) << c.Position.X.Raw;
        EXPECT_EQ(list[0].InFov, c.InFov) << c.Position.X.Raw;
        EXPECT_NEAR(ToFloat(list[0].Ray), c.Ray, 0.001) << c.Position.X.Raw;
        EXPECT_NEAR(ToFloat(list[0].Extra), c.Extra, 0.001) << c.Position.X.Raw;
        EXPECT_EQ(Nearest(), c.InFov ? enemy : EntityHandle());
        F.Destroy(enemy);
        B.Run(60);
    }
}

TEST_F(EnvTest, ListsTheNearestEntitiesOfEachKind) {
    std::vector<EntityHandle> enemies;
    for (int32_t x : {12, 2, 10, 4, 8, 6}) enemies.push_back(Put(2, {x, 0, 0}));
    Put(1, {1, 0, 0}); // teammate
    Put(1, {0, 0, 1}, ObstacleType::Damageable);
    Put(2, {0, 0, 2}, ObstacleType::Wall);
    EntityHandle crate = Put(0, {0, 0, -14}, ObstacleType::Damageable);
    Put(0, {0, 0, -15}, ObstacleType::Damageable);
    Put(0, {0, 0, -16}, ObstacleType::Damageable);
    Known(EnvEntityType::Enemy);
    B.Run(2);
    std::vector<EntityHandle> found;
    for (const EnvEntity& e : Known(EnvEntityType::Enemy)) found.push_back(e.Entity);
    EXPECT_EQ(found, (std::vector{enemies[1], enemies[3], enemies[5], enemies[4]}));
    EXPECT_EQ(Known(EnvEntityType::Enemy, StealthType::Default, PeculiarType::Ignore, 5).size(), 2u);
    EXPECT_EQ(Known(EnvEntityType::Damageable).size(), 2u);
    EXPECT_EQ(Known(EnvEntityType::Teammate).size(), 2u); // all entities with the same team flag
    EXPECT_EQ(Nearest(SearchType::Damageable), crate);
    EXPECT_EQ(Nearest(SearchType::All), enemies[1]);
    F.Add<DamageableMark>(crate)->Mark = 7;
    EXPECT_FALSE(Nearest(SearchType::Damageable, 7));
    EXPECT_EQ(Nearest(SearchType::Damageable, 8), crate);
    EXPECT_EQ(GetNearEnemiesCountInRect(F, Self, Self, {9, 0, 1}, StealthType::Default, PeculiarType::Ignore), 2);
}

TEST_F(EnvTest, TheNearestEnemyIsTheTargetEvenIfKnockedDown) {
    const EntityHandle down = Put(2, {2, 0, 0}), foe = Put(2, {6, 0, 0});
    for (int32_t z : {-1, -2, -3, -4}) Put(1, {3, 0, z});
    F.Get<CombatFsm>(down).State = CombatState::Fall;
    Nearest();
    B.Run(3);
    EXPECT_EQ(Known(EnvEntityType::Enemy).size(), 2u);
    EXPECT_EQ(Nearest(), down);
    F.Destroy(down);
    B.Run(60);
    Nearest();
    B.Run(3);
    EXPECT_EQ(Nearest(), foe);
}

TEST_F(EnvTest, ListsOnlyVisibleEntities) {
    EntityHandle enemy = Put(2, {8, 0, 0});
    Avatar& avatar = F.Get<Avatar>(enemy);
    AvatarInvisible& hiding = F.Get<AvatarInvisible>(enemy);
    struct Case {
        const char* Name;
        bool IsListed;
        StealthType Stealth;
        PeculiarType Peculiar;
        int32_t ViewRadius;
        bool IsInvisible, InGrass, ByAbility, IsPeculiar, IsDead;
    };
    using S = StealthType;
    using P = PeculiarType;
    for (const Case& c : {
             Case{"plain", true, S::Default, P::Ignore, 3, false, false, false, false, false},
             Case{"dead", false, S::All, P::Ignore, 3, false, false, false, false, true},
             Case{"hidden", false, S::Default, P::Ignore, 7, true, true, true, false, false},
             Case{"hidden but near", true, S::Default, P::Ignore, 8, true, false, false, false, false},
             Case{"hidden, all wanted", true, S::All, P::Ignore, 3, true, false, false, false, false},
             Case{"in grass", true, S::Grass, P::Ignore, 3, true, true, false, false, false},
             Case{"by an ability", false, S::Grass, P::Ignore, 3, true, false, true, false, false},
             Case{"by an ability, wanted", true, S::Avatar, P::Ignore, 3, true, false, true, false, false},
             Case{"peculiar", false, S::Default, P::Cancel, 3, false, false, false, true, false},
             Case{"peculiar, wanted", true, S::Default, P::InState, 3, false, false, false, true, false},
             Case{"not peculiar", false, S::Default, P::InState, 3, false, false, false, false, false},
         }) {
        avatar.ViewRadius = c.ViewRadius;
        hiding.IsInvisible = c.IsInvisible;
        hiding.IsGrassInvisible = c.InGrass;
        hiding.InvisibleDuration = c.ByAbility ? F.Number() + 100 : 0;
        F.Get<ParamContainer>(enemy).InPeculiarStateOld = c.IsPeculiar;
        F.Get<CombatFsm>(enemy).State = c.IsDead ? CombatState::Death : CombatState::Idle;
        Known(EnvEntityType::Enemy, c.Stealth, c.Peculiar);
        B.Run();
        EXPECT_EQ(Known(EnvEntityType::Enemy, c.Stealth, c.Peculiar).size(), size_t(c.IsListed)) << c.Name;
        B.Run(60); // until the results expire
    }
}

TEST_F(EnvTest, QueriesShareTheirLineCasts) {
    for (int32_t x : {3, 5, 7}) Put(2, {x, 0, 1});
    FrameExtensions::AddPropNode(F, {6, 3}, PropInst{0, 0, 3001, 0, 5});
    auto ask = [&] {
        for (StealthType stealth : {StealthType::Default, StealthType::Grass, StealthType::All})
            for (PeculiarType peculiar : {PeculiarType::Ignore, PeculiarType::Cancel})
                Known(EnvEntityType::Enemy, stealth, peculiar);
        std::vector<int32_t> props;
        for (int32_t range : {10, 20})
            GetRangeProps(F, Self, Self, range, props, nullptr, nullptr, PropBoxState::All, ECollectPropType::None,
                          false, true);
    };
    ask();
    B.Run();
    EXPECT_EQ(QueryCounter::s_count, 1 + 1); // one sphere for all queries, one line to the prop
    for (int i = 0; i < 5; ++i) {
        ask();
        B.Run();
        EXPECT_EQ(QueryCounter::s_count, 3 + 1);
    }
}

TEST_F(EnvTest, FindsPropsAndTheirLineOfSight) {
    auto drop = [&](int32_t propId, FixedVector2 point, int32_t box = 0) {
        return FrameExtensions::AddPropNode(F, point, PropInst{0, 0, propId, 0, 5}, box);
    };
    int32_t wall = drop(1021, {0, 8}), bullets = drop(3001, {4, 0}), bush = drop(1021, {-9, 0});
    drop(1021, {0, -30});
    int32_t inst = F.PropBoxId(), boxed = drop(3001, {0, -5}, inst);
    FrameExtensions::AddPropBox(F, 1, inst, {0, -5}, boxed, 0);
    struct Answer {
        std::vector<int32_t> Props;
        std::vector<FixedNum> Rays;
        std::vector<Bool32> Fovs;
    };
    auto know = [&](ECollectPropType type, bool immediate, bool safe = true) {
        Answer a;
        GetRangeProps(F, Self, Self, 12, a.Props, &a.Rays, &a.Fovs, PropBoxState::All, type, immediate, safe);
        return a;
    };
    EXPECT_TRUE(know(ECollectPropType::None, false, false).Props.empty());
    EXPECT_TRUE(know(ECollectPropType::None, false).Props.empty());
    EXPECT_EQ(know(ECollectPropType::None, true).Props, (std::vector{bullets, boxed, wall, bush}));
    // The content of a closed box is unknown.
    EXPECT_EQ(know(ECollectPropType::Weapon, true).Props, (std::vector{boxed, wall, bush}));
    FrameExtensions::GetPropBox(F, inst)->CanPick = true;
    EXPECT_EQ(know(ECollectPropType::TacticalProp, true).Props, std::vector<int32_t>());
    B.Run();
    Answer a = know(ECollectPropType::None, false);
    ASSERT_EQ(a.Props.size(), 4u);
    const double rays[] = {1, 1, 4.5 / 8, 3.5 / 9};
    for (size_t i = 0; i < 4; ++i) {
        EXPECT_NEAR(ToFloat(a.Rays[i]), rays[i], 0.001) << i;
        EXPECT_EQ(a.Fovs[i], a.Props[i] != bush) << i;
    }
    B.Run(60);
    EXPECT_EQ(F.Resolve(F.Get<PhysicsQuery>(Self).EnvPropQueryDict).Count(), 0);
}

TEST_F(EnvTest, ListsTheTwoNearestFruits) {
    auto fruit = [&](int32_t x) {
        EntityHandle e = Put(0, {x, 0, 0});
        F.Add<Fruit>(e)->FruitID = x;
        return e;
    };
    EntityHandle far = fruit(9), middle = fruit(6), near = fruit(2);
    auto know = [&] {
        std::vector<EnvEntity> list;
        GetEnvRangeWidgets(F, Self, EnvWidgetType::Fruit, 10, list, true);
        std::vector<EntityHandle> found;
        for (const EnvEntity& e : list) found.push_back(e.Entity);
        return found;
    };
    EXPECT_TRUE(know().empty());
    B.Run();
    EXPECT_EQ(know(), (std::vector{near, middle}));
    EXPECT_EQ(GetNearFruitCount(F, Self, 10), 3);
    EXPECT_EQ(GetNearestFruit(F, Self, 10), near);
    F.Destroy(near);
    EXPECT_EQ(know(), std::vector{middle});
    F.Get<Pose3D>(far).Position.X = 1;
    B.Run(10); // the query is repeated automatically
    EXPECT_EQ(know(), (std::vector{far, middle}));
}

TEST_F(EnvTest, FindsTeleporters) {
    FrameExtensions::InitTeleport(F);
    F.Resolve(F.Global()->TeleportDict).Add(1, 0);
    B.Send<CommandEnvWidget>(0).Range = 11;
    B.Run();
    std::vector<EnvEntity> list;
    EXPECT_TRUE(GetEnvRangeWidgets(F, Self, EnvWidgetType::Teleport, 11, list, false));
    ASSERT_EQ(list.size(), 1u);
    EXPECT_EQ(list[0].Extra.Raw, 1);
    EXPECT_EQ(CalcSqrDistanceToEnvWidget(F, Self, list[0], EnvWidgetType::Teleport), 100);
    F.Get<Pose3D>(Self).Position.X = -5;
    list.clear();
    GetEnvRangeWidgets(F, Self, EnvWidgetType::Teleport, 11, list, false);
    EXPECT_TRUE(list.empty());
}

TEST_F(EnvTest, AcceptsQueriesFromPlayers) {
    const PhysicsQuery& physics = F.Get<PhysicsQuery>(Self);
    const EnvInfo& info = F.Get<EnvInfo>(Self);
    auto& fov = B.Send<CommandFovObstacle>(0);
    fov.Range = FixedNum(7) + FixedNum::Half() / 2;
    fov.StealthType = StealthType::Grass;
    auto& props = B.Send<CommandEnvProp>(0);
    props.Range = 300; // only the low byte is used
    B.Run();
    const int32_t self = Self.Index & 255;
    std::vector<QFovObstacle> obstacles;
    EXPECT_TRUE(GetFovObstacles(F, Self, 8, obstacles, false));
    ASSERT_EQ(obstacles.size(), 1u);
    EXPECT_EQ(obstacles[0].Position.X, -4);
    EXPECT_TRUE(F.Resolve(info.EnvEntityInfoDict).Contains(2 << 24 | 20 << 8 | self));
    EXPECT_EQ(F.Resolve(physics.EnvEntityQueryDict).Count(), 0);
    EXPECT_EQ(GenEnvPropQueryId(Self, 300, PropBoxState::None, ECollectPropType::None), 44 << 8 | self);
}

TEST_F(EnvTest, RefreshesResultsThatWereRequestedOnce) {
    int fresh = 0;
    B.Send<CommandFovObstacle>(0).Range = 8;
    B.Send<CommandEnvWidget>(0).Range = 8;
    for (int i = 0; i < 100; ++i) {
        B.Run();
        std::vector<QFovObstacle> obstacles;
        std::vector<EnvEntity> list;
        fresh += GetFovObstacles(F, Self, 8, obstacles, false) &&
                 GetEnvRangeWidgets(F, Self, EnvWidgetType::Teleport, 8, list, false);
        ASSERT_EQ(obstacles.size(), 1u) << i;
    }
    EXPECT_GE(fresh, 90); // obstacles are outdated for one tick in eleven
}

TEST_F(EnvTest, LimitsPlayerQueriesWithoutAffectingBots) {
    const EnvInfo& info = F.Get<EnvInfo>(Self);
    EntityHandle enemy = Put(2, {8, 0, 0});
    FrameExtensions::AddPropNode(F, {4, 0}, PropInst{0, 0, 3001, 0, 5});
    for (int32_t i = 0; i < 60; ++i) {
        auto& fov = B.Send<CommandFovObstacle>(0);
        fov.Range = 100 + i;
        fov.StealthType = StealthType(3 + i);
        B.Send<CommandEnvEntity>(0).StealthType = StealthType(100 + i);
        B.Send<CommandEnvProp>(0).Range = 30 + i;
        B.Send<CommandEnvWidget>(0).Range = i;
        B.Run();
    }
    for (int count : {F.Resolve(info.FovObstacleInfoDict).Count(), F.Resolve(info.EnvWidgetInfoDict).Count()})
        EXPECT_EQ(count, MaxEnvResults);
    for (int count : {F.Resolve(info.EnvEntityInfoDict).Count(), F.Resolve(info.EnvPropInfoDict).Count()})
        // Two were requested in the same tick.
        EXPECT_TRUE(count >= MaxEnvResults && count <= MaxEnvResults + 1) << count;
    Nearest();
    B.Run(2);
    EXPECT_EQ(Nearest(), enemy); // a query by a bot
}

TEST_F(EnvTest, AnswersQueriesOfTrainingSensors) {
    F.Get<InputLink>(Self).BotType = BotType::Training;
    const PhysicsQuery& physics = F.Get<PhysicsQuery>(Self);
    auto rays = [&](int32_t height) {
        return RaycastInput{0, height, 10, {0, 90, 180}}; // from right to left
    };
    B.Send<CommandRaycast>(0).RaycastInputList = {rays(1), rays(5)};
    B.Send<CommandOverlap>(0).OverlapInputList = {{4, 1, 1, 1, OverlapType::Box}, {-4, 1, 1, 0, OverlapType::Sphere}};
    auto hits = [&](int32_t inst) { return F.Context().Physics().Hits(inst); };
    auto meets = [&](int sensor) {
        std::string text;
        for (int32_t inst : F.Resolve(F.Resolve(physics.RaycastSensorQueryList)[sensor].RayInsts)) {
            text += '-';
            for (const HitRecord3D& hit : hits(inst))
                if (hit.StaticIndex >= 0) text.back() = char('0' + hit.StaticIndex);
        }
        return text;
    };
    B.Run();
    EXPECT_EQ(meets(0), "-21");
    EXPECT_EQ(meets(1), "---");
    auto overlaps = F.Resolve(physics.OverlapSensorQueryList);
    EXPECT_EQ(hits(overlaps[0].Inst).size(), 2u); // the top of the floor, and the wall
    EXPECT_EQ(hits(overlaps[1].Inst).size(), 1u);

    // Sensors rotate with the move direction. Additional ray sensors are kept, additional overlap sensors aren't.
    F.Get<Movable>(Self).MoveDirection = {1, 0, 0};
    B.Send<CommandRaycast>(0).RaycastInputList = {rays(1)};
    B.Send<CommandOverlap>(0).OverlapInputList = {{4, 1, 1, 1, OverlapType::Sphere}};
    B.Run();
    EXPECT_EQ(meets(0), "--2");
    EXPECT_EQ(F.Resolve(physics.RaycastSensorQueryList).Count(), 2);
    EXPECT_EQ(overlaps.Count(), 1);
    F.Remove<PhysicsQuery>(Self);
    B.Run();
}

} // namespace
} // namespace sim::tests
