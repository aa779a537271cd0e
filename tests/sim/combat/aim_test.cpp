#include <gtest/gtest.h>

#include "common/errors.h"
#include "lockstep/physics/physics.h"
#include "sim/combat/weapon_shots.h"
#include "sim/model/avatar.h"
#include "sim/model/bullet.h"
#include "sim/model/exclude_collision.h"
#include "sim/model/knapsack.h"
#include "sim/model/model_container.h"
#include "sim/model/movable.h"
#include "sim/model/obstacle.h"
#include "sim/model/weapon.h"
#include "sim/tables/condition_config.h"
#include "sim/tables/indicator_config.h"
#include "sim/tables/weapon_config.h"
#include "tests/sim/tables/tables_frame.h"

namespace sim::tests {
namespace {

constexpr FixedNum Raw(int64_t raw) { return FixedNum::FromRaw(raw); }
bool Near(FixedNum a, double b) { return std::abs(double(a.Raw) / 65536 - b) < 0.002; }

struct Aimer : TableFrame {
    EntityHandle Entity = Frame.Create();
    explicit Aimer(FixedVector3 position = {}) {
        Frame.Set(Entity, Pose3D{position, FixedQuaternion::Identity()});
        Frame.Set(Entity, Obstacle{2, ObstacleType::Role});
    }
    AimResult Aim(int32_t condition, FixedVector2 direction, FixedNum distance) {
        return ConditionConfig::GetConditionV2(Frame, Entity, condition, direction, distance, false);
    }
    EntityHandle Box(FixedVector3 position, ObstacleType type) {
        EntityHandle e = Frame.Create();
        Frame.Set(e, Pose3D{position, FixedQuaternion::Identity()});
        PhysicsCollider3D collider;
        collider.Shape = ColliderShape::Box;
        collider.Center = {0, 1, 0};
        collider.HalfExtents = {Raw(32768), 1, Raw(32768)};
        Frame.Set(e, collider);
        Frame.Set(e, Obstacle{1, type});
        return e;
    }
    void Step() { Context.Physics().Step(Frame); }
};

// The map has a wall from (-5, 3.75) to (5, 4.25), and a zone beyond (12, 12) in which nothing may land.
TEST(TablesAim, LandingPointsRespectWallsAndRange) {
    Aimer t;
    t.Step();
    AimResult r = t.Aim(0, {0, 1}, 10); // without conditions walls don't count
    EXPECT_TRUE(r.CanUse);
    EXPECT_EQ(r.Direction, (FixedVector2{0, 1}));
    r = t.Aim(0, {3, 4}, 5);
    EXPECT_TRUE(Near(r.Direction.X, 0.6)); // limited to length 1
    EXPECT_FALSE(t.Aim(0, {Raw(46341), Raw(46341)}, 18).CanUse);

    EXPECT_TRUE(t.Aim(1, {0, 1}, 0).CanUse);
    EXPECT_FALSE(t.Aim(2, {0, 1}, 0).CanUse); // not allowed at the caster's own position
    r = t.Aim(1, {0, 1}, 10);                 // stops 1 before the wall
    EXPECT_TRUE(r.CanUse);
    EXPECT_TRUE(Near(r.Direction.Y, 0.275));
    EXPECT_EQ(r.CoDir, r.Direction);
    EXPECT_EQ(t.Aim(1, {0, 1}, 2).Direction, (FixedVector2{0, 1}));
    EXPECT_THROW(t.Aim(99, {0, 1}, 5), common::KeyNotFoundError);
    r = ConditionConfig::GetConditionV2(t.Frame, {}, 1, {0, 3}, 5, false);
    EXPECT_FALSE(r.CanUse);
    EXPECT_EQ(r.Direction, (FixedVector2{0, 3}));
}

TEST(TablesAim, FootprintsNeedRoom) {
    Aimer t;
    t.Step();
    EXPECT_TRUE(t.Aim(2, {0, 1}, 2).CanUse);
    AimResult r = t.Aim(2, {0, 1}, 4); // into the wall, without a search for another position
    EXPECT_FALSE(r.CanUse);
    EXPECT_EQ(r.Direction, (FixedVector2{0, 1}));
    r = t.Aim(3, {0, 1}, 4);
    EXPECT_TRUE(r.CanUse);
    EXPECT_TRUE(Near(r.Direction.Y, 0.75)) << ToText(r.Direction); // 0.75 before the wall
    EXPECT_EQ(r.CoDir, r.Direction);
}

TEST(TablesAim, TeamsPassTheirOwnWalls) {
    Aimer t;
    EntityHandle box = t.Box({3, 0, 0}, ObstacleType::Wall);
    t.Step();
    EXPECT_TRUE(Near(t.Aim(1, {1, 0}, 5).Direction.X, 0.3)); // 1 before the wall at 2.5, of 5
    t.Frame.Set(box, FactorExcludeCollision{2, true});
    EXPECT_EQ(t.Aim(1, {1, 0}, 5).Direction.X, FixedNum(1));
    t.Frame.Set(box, FactorExcludeCollision{3, true});
    EXPECT_TRUE(Near(t.Aim(1, {1, 0}, 5).Direction.X, 0.3));
}

TEST(TablesAim, CorrectPoint) {
    EXPECT_EQ(ConditionConfig::CorrectPoint({0, 4}, {}, 1, true), (FixedVector2{0, 3}));
    EXPECT_EQ(ConditionConfig::CorrectPoint({0, 4}, {0, 1}, 3, true), (FixedVector2{0, 1}));
    EXPECT_EQ(ConditionConfig::CorrectPoint({0, 4}, {}, 6, false), (FixedVector2{0, -2}));
}

TEST(TablesAim, ShotsStopAtObstacles) {
    Aimer t;
    EntityHandle npc = t.Box({3, 0, 0}, ObstacleType::Npc), wall = t.Box({6, 0, 0}, ObstacleType::Wall);
    t.Step();
    auto range = [&](FixedVector3 start, FixedVector2 dir, FixedNum width) {
        return WeaponShots::GetRange(t.Frame, 2, start, 10, dir, width);
    };
    EXPECT_TRUE(Near(range({0, 1, 0}, {1, 0}, 0), 5.5));          // through the NPC to the wall
    EXPECT_TRUE(Near(range({0, 1, Raw(39322)}, {1, 0}, 1), 5.5)); // a side ray hits it
    EXPECT_EQ(range({0, 1, Raw(39322)}, {1, 0}, 0), FixedNum(10));
    EXPECT_TRUE(Near(range({0, 1, 0}, {0, 1}, 0), 3.75));
    t.Frame.Set(wall, FactorExcludeCollision{0, true});
    EXPECT_EQ(range({0, 1, 0}, {1, 0}, 0), FixedNum(10));
    EXPECT_TRUE(t.Frame.Exists(npc));
}

TEST(TablesAim, AimsAheadOfMovingTargets) {
    Aimer t;
    EntityHandle target = t.Frame.Create();
    const FixedVector2 fallback{1, 0};
    EXPECT_EQ(WeaponShots::ForecastAttack(t.Frame, {}, target, 1, fallback), fallback);
    t.Frame.Set(target, Pose3D{{0, 0, 10}, FixedQuaternion::Identity()});
    auto aim = [&](FixedVector2 move, FixedNum speed) {
        Movable movable;
        movable.Move = move;
        movable.MoveSpeed = speed;
        t.Frame.Set(target, movable);
        return WeaponShots::ForecastAttack(t.Frame, {}, target, 1, fallback);
    };
    EXPECT_EQ(aim({1, 0}, 0), (FixedVector2{0, 1}));
    EXPECT_EQ(aim({0, 1}, 5), (FixedVector2{0, 1}));
    EXPECT_EQ(aim({0, -1}, 5), (FixedVector2{0, 1}));
    FixedVector2 right = aim({1, 0}, 15); // the target moves at 15 and the shot at 30 units per second
    EXPECT_TRUE(Near(right.X, 0.5) && Near(right.Y, 0.866)) << ToText(right);
    EXPECT_TRUE(Near(aim({-1, 0}, 15).X, -0.5));
    EXPECT_EQ(aim({1, 0}, 40), (FixedVector2{0, 1})); // faster than the shot
}

TEST(TablesAim, WeaponsSpreadWhileAiming) {
    Aimer t;
    WeaponContainer weapons;
    weapons.Default.WeaponId = 1011;
    weapons.Default.BulletRange = 10;
    weapons.Default.BulletExtraRange = 4;
    weapons.Default.OffsetAngle = Raw(7 * 65536 + 32768);
    weapons.AimTime = 4;
    t.Frame.Set(t.Entity, weapons);
    EXPECT_EQ(WeaponConfig::GetAngle(t.Frame, t.Entity), FixedNum(30));
    EXPECT_EQ(WeaponConfig::GetRange(t.Frame, t.Entity), FixedNum(12));
    EXPECT_EQ(IndicatorConfig::GetIndicatorDataById(2).GetEffectAngle(t.Frame, t.Entity), FixedNum(15));
    EXPECT_EQ(IndicatorConfig::GetIndicatorDataById(2).GetCastRange(t.Frame, t.Entity), FixedNum(4)); // no backpack
    t.Frame.Get<WeaponContainer>(t.Entity).AimTime = 20;
    EXPECT_EQ(WeaponConfig::GetAngle(t.Frame, t.Entity), FixedNum(60));
    EXPECT_EQ(WeaponConfig::GetRange(t.Frame, t.Entity), FixedNum(14));

    WeaponInst inst;
    inst.ConsumeBulletNum = 3;
    inst.ClipSize = 2;
    EXPECT_EQ(WeaponConfig::GetNeedBulletCount(inst), 2);
    inst.ClipSize = -1;
    EXPECT_EQ(WeaponConfig::GetNeedBulletCount(inst), 0);
}

TEST(TablesAim, WeaponLevelsSnapToExistingOnes) {
    ConfigUtils::Reset();
    auto assets = TableFrame::NewAssets();
    auto table = std::make_unique<WeaponConfig>();
    for (int32_t id : {515, 511, 513}) table->Weapons.emplace_back().Id = id;
    assets->Add(std::move(table), "DB/Combat/Invariant/Prop/WeaponConfig");
    TableFrame t(assets, false);
    WeaponConfig::InitConfig(t.Frame);
    const int32_t cases[][2] = {{1, 515}, {2, 515}, {5, 515}, {0, 513}, {-1, 511}, {-2, 511}, {-5, 511}};
    for (const auto& [step, id] : cases) EXPECT_EQ(WeaponConfig::GetExtraLevel(513, step), id) << step;
    ConfigUtils::Reset();
}

TEST(TablesAim, Bullets) {
    Aimer t({1, 0, 1});
    BulletRequest request;
    request.Shooter = t.Entity;
    request.WeaponId = 1011;
    request.Speed = 4;
    request.Range = 10;
    request.Direction = {0, 2};
    request.Angle = 90;
    request.StartPoint = {1, 1, 1};
    WeaponShots::GenerateBullet(t.Frame, request);
    auto all = t.Frame.All<Bullet>();
    ASSERT_TRUE(all.begin() != all.end());
    auto [entity, bullet] = *all.begin();
    EXPECT_EQ(bullet->BulletId, 501); // the weapon's skin
    EXPECT_EQ(bullet->HarmDuration, 5);
    EXPECT_EQ(bullet->RangeInst, -2);
    EXPECT_EQ(bullet->WeaponDirection, (FixedVector2{0, 1}));
    EXPECT_TRUE(Near(bullet->MoveDirection.X, 1));
    EXPECT_EQ(t.Frame.Get<Pose3D>(entity).Position, request.StartPoint);
    EXPECT_EQ(t.Frame.Get<Obstacle>(entity).Val, 2);
    EXPECT_EQ(t.Frame.Get<ModelContainer>(entity).ModelId, 1011);

    request.IsNodeCreate = true; // state graphs have to set BulletId; otherwise nothing is created
    EXPECT_THROW(WeaponShots::GenerateBullet(t.Frame, request), common::Error);
    EXPECT_EQ(t.Frame.CountOf<Bullet>(), 1);
}

} // namespace
} // namespace sim::tests
