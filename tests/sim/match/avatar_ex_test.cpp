#include "sim/match/avatar_ex.h"

#include <gtest/gtest.h>

#include "lockstep/frame/core_systems.h"
#include "lockstep/math/conversions.h"
#include "lockstep/nav/navigation.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/ability_ex.h"
#include "sim/match/common_ex_fruit.h"
#include "sim/match/common_ex_positions.h"
#include "sim/match/common_ex_targets.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/knapsack_ex.h"
#include "sim/match/weapon_ex.h"
#include "sim/model/combat_state.h"
#include "sim/model/env_info.h"
#include "sim/model/harm_source.h"
#include "sim/model/perception.h"
#include "sim/tables/weapon_config.h"
#include "sim/tables/weapon_type.h"
#include "tests/sim/battle_fixture.h"
#include "tests/sim/box_map.h"

namespace sim::tests {
namespace {

using namespace AvatarEx;

// A map with a wall at Z = 5, whose walkable area ends at X = 12.
struct Yard {
    AssetRegistry Assets;
    SimMap Map = BoxMap({{0, 5, 3, 0.5}});
    Yard() {
        auto mesh = std::make_unique<NavigationMesh>();
        mesh->Build({{-20, -20}, {12, -20}, {12, 20}, {-20, 20}}, {{{0, 1, 2, 3}}});
        Assets.Add(std::move(mesh), "Nav");
        Map.NavMeshes = {{"NavMesh", "Nav"}};
        Map.StaticColliders[0].HalfExtents = {1, 1, 1}; // almost no floor, so that lines along the ground don't hit it
        Map.StaticColliders[0].Position = {-30, 0, -30};
        Map.Loaded(Assets);
    }
    static const SimMap& Get() {
        static const Yard yard;
        return yard.Map;
    }
};

struct AvatarExTest : testing::Test {
    Battle B{{&CreatePhysicsSystem3D}, 1, &Yard::Get()};
    sim::Frame& F = B.Frame;
    EntityHandle Self = Bot(1);

    EntityHandle Bot(int32_t squad, FixedVector3 position = {}) {
        EntityHandle e = B.Character(-1, squad, position);
        WeaponUtils::InitDefaultWeapon(F, e, 1011, 0, -1);
        F.Get<Movable>(e).Forward = {0, 1};
        return e;
    }
    EntityHandle Wolf(FixedVector3 position) {
        EntityHandle e = F.Create();
        F.Set(e, Pose3D{position, FixedQuaternion::Identity()});
        F.Add<Npc>(e)->Id = 4;
        return e;
    }
};

TEST_F(AvatarExTest, HealthRatiosHandleZeroMaximum) {
    Damageable& d = F.Get<Damageable>(Self);
    d.Health = 30;
    d.MaxHealth = 120;
    d.ReplyHealth = 5;
    d.MaxReplyHealth = 20;
    EntityHandle nobody = F.Create();
    struct Case {
        PropertyType Type;
        FixedNum Expected;
    };
    for (const Case& c : {Case{PropertyType::Health, 30}, Case{PropertyType::HealthRatio, FixedNum::Half() / 2},
                          Case{PropertyType::ReplyHealth, 20},
                          Case{PropertyType::ReplyHealthRatio, FixedNum::Half() / 2}, Case{PropertyType::Armor, 0}}) {
        EXPECT_EQ(GetAvatarProperties(F, Self, c.Type), c.Expected) << int(c.Type);
        EXPECT_EQ(GetAvatarProperties(F, nobody, c.Type), 0) << int(c.Type);
    }
    d.MaxHealth = d.MaxReplyHealth = 0;
    EXPECT_EQ(GetAvatarHealthRatio(F, Self), 0);
    EXPECT_EQ(GetAvatarReplyHealthRatio(F, Self), 5);
    EXPECT_EQ(CalcDistanceToEntity(F, Self, nobody), FixedNum::Max());
}

TEST_F(AvatarExTest, DetectsArrival) {
    F.Get<Pose3D>(Self).Position = {1, 0, 0};
    auto arrived = [&](double x, double z, int32_t distance) {
        return CheckArrivedPosition(F, Self, {Fixed(x), 7, Fixed(z)}, distance, true);
    };
    EXPECT_TRUE(arrived(1.5, 0.5, 1));
    EXPECT_FALSE(arrived(2, 0, 1));   // exactly at the limit
    EXPECT_FALSE(arrived(2, 1.5, 9)); // at least 2 away along X and Z together
    EXPECT_FALSE(CheckArrivedPosition(F, Self, {}, 9, false));
}

TEST_F(AvatarExTest, ChecksSourceAndAgeOfTheLastHarm) {
    KdaRecord& record = F.Get<KdaRecord>(Self);
    if (!record.HarmList) F.Allocate(record.HarmList);
    EXPECT_FALSE(CheckReceiveHarm(F, Self, 100, EHarmSource::All, false));
    auto harm = [&](HarmSource source) {
        KdaHarmInfo info;
        info.Tic = F.Number() - 5;
        info.Harm.Source = source;
        F.Resolve(record.HarmList).Add(info);
    };
    harm(HarmSource::Npc);
    EXPECT_TRUE(CheckReceiveHarm(F, Self, 5, EHarmSource::Npc | EHarmSource::Weapon, false));
    EXPECT_FALSE(CheckReceiveHarm(F, Self, 4, EHarmSource::Npc, false));
    EXPECT_FALSE(CheckReceiveHarm(F, Self, 5, EHarmSource::Weapon, false));
    harm(HarmSource::Any);
    EXPECT_FALSE(CheckReceiveHarm(F, Self, 5, EHarmSource::All, false));
}

TEST_F(AvatarExTest, RotatesStepByStep) {
    F.Get<Pose3D>(Self).Rotation = FixedQuaternion::Identity();
    EXPECT_FALSE(RotateToDir(F, Self, {0, 1}));
    EXPECT_TRUE(RotateToDir(F, Self, {1, 0}));
    FixedVector3 forward = F.Get<Pose3D>(Self).Forward();
    EXPECT_GT(forward.X, 0);
    EXPECT_GT(forward.Z, 0);
    F.Get<Forbidden>(Self).Rotate = 1;
    EXPECT_FALSE(RotateToDir(F, Self, {-1, 0}));
    EXPECT_EQ(F.Get<Pose3D>(Self).Forward(), forward);
    EXPECT_EQ(F.Get<Movable>(Self).Forward, (FixedVector2{-1, 0}));
}

TEST_F(AvatarExTest, ChecksWhetherTheAbilityIsReady) {
    AbilityContainer& ability = F.Get<AbilityContainer>(Self);
    CombatFsm& fsm = F.Get<CombatFsm>(Self);
    struct Case {
        const char* Name;
        bool Expected;
        int32_t Id, Waited, Layers;
        bool Started, Spelling;
        CombatState State;
    };
    for (const Case& c : {Case{"ready", true, 1, 60, 0, true, false, CombatState::Aim},
                          Case{"cools down", false, 1, 59, 0, true, false, CombatState::Aim},
                          Case{"never cooled down", false, 1, 60, 0, false, false, CombatState::Aim},
                          Case{"casts", false, 1, 60, 0, true, true, CombatState::Aim},
                          Case{"reloads", false, 1, 60, 0, true, false, CombatState::Reload},
                          Case{"dead", false, 1, 60, 0, true, false, CombatState::Death},
                          Case{"has a charge", true, 2, 60, 1, true, false, CombatState::Idle},
                          Case{"has no charge", false, 2, 60, 0, true, false, CombatState::Idle},
                          Case{"has none", false, 0, 60, 0, true, false, CombatState::Idle}}) {
        ability.Id = c.Id;
        ability.Cooldown = 60;
        ability.MaxLayer = c.Id == 2 ? 2 : 0;
        ability.CurLayer = c.Layers;
        ability.StartCoolDownTick = F.Number() - c.Waited;
        ability.InCoolDown = c.Started;
        ability.Spelling = c.Spelling;
        fsm.State = c.State;
        EXPECT_EQ(CheckCastSpell(F, Self), c.Expected) << c.Name;
    }
}

TEST_F(AvatarExTest, AimLeadsMovingTargets) {
    EntityHandle target = Bot(2, {0, 0, 10});
    auto aim = [&](FixedNum precision, FixedNum maxOffset = 20, FixedNum maxRotate = 180) {
        return PrecomputeAttackDir(F, Self, target, precision, maxOffset, maxRotate, 1, true);
    };
    EXPECT_EQ(aim(100), (FixedVector2{0, 1}));
    // The target moves to the right at 18 units per second, a bullet moves at 30, and 3 ticks pass before the shot.
    Movable& running = F.Get<Movable>(target);
    running.MoveDirection = {1, 0, 0};
    running.MoveSpeed = 18;
    FixedVector2 ahead = aim(100);
    double seconds = ToFloat(ahead.X / ahead.Y * 10 - Fixed(1.8)) / 18, distance = 10 / ToFloat(ahead.Y);
    EXPECT_NEAR(seconds * 30, distance, 0.01);
    F.Core().Number = 29;
    EXPECT_EQ(aim(100), FixedVector2::Zero());

    // Aim errors vary within their limit.
    running.MoveSpeed = 0;
    running.MoveDirection = {};
    FixedNum lowest = 90, highest = -90;
    for (F.Core().Number = 30; F.Number() < 330; ++F.Core().Number) {
        FixedNum angle = FixedMath::SignedAngle({0, 1}, aim(0));
        lowest = Min(lowest, angle);
        highest = Max(highest, angle);
    }
    EXPECT_GT(lowest, Fixed(-20.1));
    EXPECT_LT(lowest, -12);
    EXPECT_LT(highest, Fixed(20.1));
    EXPECT_GT(highest, 12);

    // The turn is limited towards a target in front, but not towards one behind.
    F.Get<Pose3D>(target).Position = {10, 0, 1};
    EXPECT_NEAR(ToFloat(FixedMath::SignedAngle({0, 1}, aim(50, 0, 10))), -10, 0.05);
    F.Get<Pose3D>(target).Position = {10, 0, -1};
    EXPECT_NEAR(ToFloat(FixedMath::SignedAngle({0, 1}, aim(50, 0, 10))), -95.7, 0.05);
}

TEST_F(AvatarExTest, WallsBlockTheLineOfFire) {
    struct Case {
        FixedVector3 Target;
        bool Expected;
    };
    Bot(2, {5, 0, 0}); // characters don't block the line of fire
    EntityHandle wolf = Wolf({0, 0, -2});
    for (const Case& c : {Case{{10, 0, 0}, true}, Case{{0, 0, 10}, false}, Case{{0, 0, 4}, true}}) {
        EntityHandle target = Bot(2, c.Target);
        B.Run();
        EXPECT_EQ(CheckHitTarget(F, Self, target, true), c.Expected) << c.Target.Z.ToInt();
        EXPECT_EQ(CheckHitTarget(F, wolf, target, true), c.Expected) << c.Target.Z.ToInt();
        F.Destroy(target);
    }
    EntityHandle target = Bot(2, {0, 0, 10});
    EXPECT_FALSE(CheckTargetCanAttack(F, Self, target, DistanceType::Real, WeaponHoldType::Current));
    F.Get<Pose3D>(target).Position = {10, 0, 0};
    // Exactly at the edge of the range.
    EXPECT_TRUE(CheckAvatarInAttackRange(F, Self, target, AttackRangeType::CurrentWeapon));
    EXPECT_FALSE(CheckAvatarInAttackRange(F, Self, target, DistanceType::Real, WeaponHoldType::Current));
    EXPECT_FALSE(CheckHitTarget(F, F.Create(), target, false)); // the shooter has no position
}

TEST_F(AvatarExTest, FindsTheNearestVisibleEnemy) {
    F.Get<Avatar>(Self).ViewRadius = 4;
    Bot(1, {1, 0, 0});
    EntityHandle hidden = Bot(2, {5, 0, 0}), plain = Bot(3, {5, 0, 3});
    AvatarInvisible& hiding = F.Get<AvatarInvisible>(hidden);
    hiding.IsInvisible = true;
    auto nearest = [&](StealthType stealth, FixedNum range = 20, DistanceType distance = DistanceType::Real) {
        return GetNearestAvatar(F, Self, range, distance, stealth, PeculiarType::Ignore, true);
    };
    EXPECT_EQ(nearest(StealthType::Default), plain);
    EXPECT_EQ(nearest(StealthType::All), hidden);
    EXPECT_EQ(nearest(StealthType::Grass), plain);
    hiding.IsGrassInvisible = true;
    EXPECT_EQ(nearest(StealthType::Grass), hidden);
    EXPECT_EQ(nearest(StealthType::Avatar), plain);
    hiding.InvisibleDuration = F.Number() + 1;
    EXPECT_EQ(nearest(StealthType::Avatar), hidden);
    EXPECT_FALSE(nearest(StealthType::Default, 7, DistanceType::Simple));
    F.Get<AIAgent>(Self).AIEnvInfo.IgnoreInfo.Entity = plain;
    EXPECT_FALSE(nearest(StealthType::Default));
    F.Get<Pose3D>(hidden).Position = {4, 0, 0};
    EXPECT_EQ(nearest(StealthType::Default), hidden);
}

TEST_F(AvatarExTest, ChoosesPositionsToAttackFrom) {
    EntityHandle target = Bot(2, {0, 0, 10});
    FixedNum off = 0, half = FixedNum::Half();
    EXPECT_EQ(GetNearTargetPosition(F, Self, target, off, off), (FixedVector3{0, 0, 10}));
    EXPECT_EQ(GetNearTargetPosition(F, Self, target, Fixed(0.25), off), (FixedVector3{0, 0, Fixed(7.5)}));
    EXPECT_EQ(GetNearTargetPosition(F, Self, target, 1, off).Z, Fixed(5.5)); // in front of the wall

    auto attack = [&](CalcType type, FixedNum value, bool hasHit) {
        EnvEntity seen;
        seen.HasHit = hasHit;
        return GetAttackTargetPos(F, Self, target, type, {-10, 0, 8}, {-10, 0, -8}, value, off, seen, true);
    };
    EXPECT_EQ(attack(CalcType::Fixed, 2, false), (FixedVector3{0, 0, 8}));
    EXPECT_EQ(attack(CalcType::Ratio, half, true), (FixedVector3{-5, 0, 10}));
    EXPECT_THROW(attack(CalcType(2), 2, false), common::ArgumentOutOfRangeError);
}

TEST_F(AvatarExTest, RandomPositionsAreReachable) {
    F.Set(Self, Pathfinder::Create(F, Self, nullptr));
    F.Get<Pose3D>(Self).Position = {9, 0, 0};
    EXPECT_EQ(GetSafeRangeDir(F, Self, 3), FixedVector3::Zero());
    Bot(1, {7, 0, 0});
    EXPECT_EQ(GetSafeRangeDir(F, Self, 3), (FixedVector3{1, 0, 0}));
    const NavigationMesh* mesh = F.Map()->FindNavMesh("NavMesh");
    for (int i = 0; i < 20; ++i) {
        FixedVector3 escape = GetSafeRangePos(F, Self, 3, 5, 1); // directly away, the walkable area ends
        EXPECT_LE(Distance(escape, {9, 0, 5}), 1);
        FixedVector3 ring = GetEntityRandomPos(F, Self, Self, 4, 6, false, true);
        EXPECT_TRUE(ring == F.Get<Pose3D>(Self).Position || Distance(ring, F.Get<Pose3D>(Self).Position) >= 4);
        for (FixedVector3 point : {escape, ring, GetEntityRandomPos(F, Self, Self, 5, false, true),
                                   CommonEx::GetRandomPosition(F, Self, {1, 0, 1}, 10, false, true)}) {
            EXPECT_TRUE(mesh->Contains(point));
            EXPECT_LE(Distance(point, {9, 0, 0}), 19);
        }
    }
    EXPECT_EQ(GetEntityRandomPos(F, Self, Self, 4, 4, false, false), (FixedVector3{9, 0, 0}));
    EXPECT_EQ(CommonEx::GetRandomPosition(F, Self, FixedVector3::MaxValue(), 0, false, false), FixedVector3::Zero());
}

TEST_F(AvatarExTest, FindsTheNearestGrassland) {
    FrameExtensions::InitTeleport(F);
    F.Get<Pose3D>(Self).Position = {6, 0, -6};
    auto grass = [&](FixedNum range, FixedVector3 around = {}, bool random = false) {
        return GetNearestGrass(F, Self, range, around, random);
    };
    EXPECT_EQ(grass(5), (FixedVector3{8, 0, -8}));
    EXPECT_EQ(grass(1), (FixedVector3{6, 0, -6}));
    EXPECT_EQ(grass(3, {-12, 0, -11}), (FixedVector3{-12, 0, -12}));
    F.Get<AvatarInteraction>(Self).GrasslandId = 1; // the current grassland is a candidate, too
    std::set<int64_t> found;
    for (int i = 0; i < 50; ++i) found.insert(grass(9, {10, 0, -4}, true).X.Raw);
    EXPECT_EQ(found, (std::set<int64_t>{FixedNum(8).Raw, FixedNum(12).Raw}));
    EXPECT_EQ(grass(1, {1, 0, 1}, true), (FixedVector3{1, 0, 1}));
}

TEST_F(AvatarExTest, ReadsWeaponProperties) {
    using Hold = WeaponHoldType;
    auto take = [&](int32_t propId) { return WeaponEx::CheckPickWeapon(F, Self, PropInst{0, 0, propId, 0, 1}); };
    EXPECT_EQ(WeaponEx::GetWeaponCount(F, Self), 0);
    EXPECT_TRUE(take(1011)); // any weapon is better than none
    WeaponUtils::AddWeapon(F, Self, 1021, 0, 7, false, 1);
    F.Get<WeaponContainer>(Self).CurIndex = 0;
    EXPECT_EQ(WeaponEx::GetWeaponInst(F, Self, Hold::Another).WeaponId, 1021);
    EXPECT_EQ(WeaponEx::GetWeaponType(F, Self, Hold::Another), WeaponType::Rifle);
    EXPECT_TRUE(WeaponEx::CheckWeaponOptType(F, Self, WeaponTypeFlag::Rifle | WeaponTypeFlag::Fist, Hold::Another));
    EXPECT_FALSE(WeaponEx::CheckWeaponOptType(F, Self, WeaponTypeFlag::Pistol, Hold::Another));
    EXPECT_EQ(WeaponEx::GetWeaponAttackInterval(F, Self), 6);
    F.Get<WeaponContainer>(Self).AimTime = 4;
    EXPECT_EQ(WeaponEx::GetWeaponAttackRange(F, Self, Hold::Current), 12);
    F.Get<WeaponContainer>(Self).AimTime = 40;
    EXPECT_EQ(WeaponEx::GetWeaponRange(F, Self, Hold::Current), 14);

    F.Get<WeaponContainer>(Self).CurIndex = 1;
    EXPECT_EQ(WeaponEx::GetWeaponBulletCount(F, Self, Hold::Current), 7);
    EXPECT_FALSE(take(1021));
    EXPECT_TRUE(take(1012));
    EXPECT_TRUE(WeaponEx::GetCanSwitchWeapon(F, Self).IsNull());
    EXPECT_EQ(WeaponEx::GetWeaponType(F, Self, Hold::Another), WeaponType::None);
    EXPECT_EQ(WeaponEx::GetWeaponOptType(F, Self, Hold::Another), WeaponOptType::Single);
    EntityHandle nobody = F.Create();
    EXPECT_EQ(WeaponEx::GetWeaponAttackInterval(F, nobody), INT32_MAX);
    EXPECT_EQ(WeaponEx::GetWeaponRange(F, nobody, Hold::Current), 0);
}

TEST_F(AvatarExTest, ChecksThrowAndCastPositions) {
    B.Run(); // registers the colliders
    EXPECT_EQ(AbilityEx::ConvertToDirection({1, 0, 0}, {9, 5, 0}, 4), (FixedVector2{2, 0}));
    EXPECT_EQ(AbilityEx::ConvertToDirection({1, 0, 0}, {9, 5, 0}, 0), (FixedVector2{1, 0}));
    EXPECT_FALSE(KnapsackEx::CheckTacticalPos(F, Self, {5, 0, 0}));
    F.Get<Knapsack>(Self).TacId = 2001;
    F.Get<Knapsack>(Self).ThrowDistance = 8;
    EXPECT_EQ(GetAvatarAttackRange(F, Self, AttackRangeType::Tactical), 8);
    F.Get<AbilityContainer>(Self).Id = 1;
    EXPECT_EQ(GetAvatarAttackRange(F, Self, AttackRangeType::Ability), 6);
    EXPECT_THROW(GetAvatarAttackRange(F, Self, AttackRangeType(4)), common::ArgumentOutOfRangeError);
    struct Case {
        FixedVector3 Point;
        bool Expected;
    };
    for (const Case& c : {Case{{5, 0, 0}, true}, Case{{0, 0, 5}, false}}) { // the second position is inside the wall
        EXPECT_EQ(KnapsackEx::CheckTacticalPos(F, Self, c.Point), c.Expected) << c.Point.X.ToInt();
        EXPECT_EQ(AbilityEx::CheckAbilityPos(F, Self, c.Point), c.Expected) << c.Point.X.ToInt();
    }
    EntityHandle target = Bot(2, {2, 3, 0});
    EXPECT_FALSE(AbilityEx::CheckTargetInAbilityRange(F, Self, target, 2)); // exactly at the edge of the range
    EXPECT_TRUE(AbilityEx::CheckTargetInAbilityRange(F, Self, target, 3));
    EXPECT_FALSE(AbilityEx::CheckTargetInAbilityRange(F, Self, target, 0)); // AICastRange is 1
}

TEST_F(AvatarExTest, CountsAndPricesFruit) {
    using namespace CommonEx;
    Knapsack& knapsack = F.Get<Knapsack>(Self);
    if (!knapsack.Fruits) F.Allocate(knapsack.Fruits);
    F.Resolve(knapsack.Fruits).Add(1, 2);
    F.Resolve(knapsack.Fruits).Add(2, 1);
    EXPECT_EQ(GetFruitCount(F, Self, 0), 3);
    EXPECT_EQ(GetFruitCount(F, Self, 1), 2);
    EXPECT_EQ(GetFruitCount(F, Self, 5), 0);
    EXPECT_EQ(CalcFruitValue(F, Self), 0); // not a versus match
    VersusInfo versus;
    F.Allocate(versus.FruitsPrice);
    F.Resolve(versus.FruitsPrice).Add(1, 3);
    F.Resolve(versus.FruitsPrice).Add(2, 5);
    F.Global()->PoisonCircleEntity = F.Create();
    F.Set(F.Global()->PoisonCircleEntity, versus);
    EXPECT_EQ(CalcFruitValue(F, Self), 11);
    EXPECT_THROW(GetFruitPrice(F, 9), common::KeyNotFoundError);

    auto generator = [&](int32_t fruitId, int32_t x) {
        EntityHandle e = F.Create();
        F.Set(e, Pose3D{{x, 0, 0}, FixedQuaternion::Identity()});
        F.Add<FruitGenerator>(e)->FruitID = fruitId;
        return e;
    };
    generator(1, 9);
    EntityHandle near = generator(2, -4);
    EXPECT_EQ(GetNearestFruitsGenerator(F, Self, 10), near);
    EXPECT_FALSE(GetNearestFruitsGenerator(F, Self, 3));
    for (auto [prices, lowest] : {std::pair{std::array{3, 0, 4}, 4}, std::pair{std::array{5, 2, 7}, 2}}) {
        FruitRanking& ranking = F.Global()->FruitRanking;
        ranking.Count = 3;
        for (size_t i = 0; i < 3; ++i) ranking.Generators[i].Price = prices[i];
        EXPECT_EQ(GetFruitLowestPrice(F), lowest);
    }
}

} // namespace
} // namespace sim::tests
