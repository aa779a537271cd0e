#include <gtest/gtest.h>

#include "lockstep/frame/core_systems.h"
#include "sim/combat/bullet_main_system.h"
#include "sim/combat/combat_fsm_states.h"
#include "sim/combat/kda_record_system.h"
#include "sim/combat/missile_main_system.h"
#include "sim/combat/missile_thread_system.h"
#include "sim/combat/turret_main_system.h"
#include "sim/combat/weapon_shots.h"
#include "sim/combat/weapon_utils.h"
#include "sim/model/bullet.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/delete_flyer.h"
#include "sim/model/events.h"
#include "sim/model/kda.h"
#include "sim/model/missile.h"
#include "sim/model/obstacle.h"
#include "sim/model/systems.h"
#include "sim/model/tactical_prop.h"
#include "sim/model/turret.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/setup/system_makers.h"
#include "sim/tables/tactical_prop_config.h"
#include "sim/tables/weapon_config.h"
#include "tests/sim/battle_tables.h"

// Bullets, missiles, turrets and thrown props. The map has a wall across their path, from z 3.75 to 4.25.
namespace sim::tests {
namespace {

using Texts = std::vector<std::string>;

// Runs code between the physics step and the bullet systems, as a state graph can do.
struct GraphStub : MainThreadSystem {
    static inline std::function<void(Frame&)> Act;
    GraphStub() : MainThreadSystem("GraphStub") {}
    void Update(Frame& frame) override {
        if (Act) std::exchange(Act, nullptr)(frame);
    }
    static std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<GraphStub>(); }
};

struct RangeBattle : Battle {
    EntityHandle Shooter;

    explicit RangeBattle(int threads = 1)
        : Battle({BulletRaycastQuerySystem::Create, CreatePhysicsSystem3D, GraphStub::Create,
                  BulletThreadSystem::Create, BulletMainSystem::Create, MissileThreadSystem::Create,
                  MissileMainSystem::Create, TurretThreadSystem::Create, TurretMainSystem::Create,
                  TacThreadSystem::Create, TacMainSystem::Create, StateDevSystem::Create, KdaRecordSystem::Create,
                  StateDevMainSystem::Create, EntityCommandBufferSystem::Create},
                 threads) {
        Shooter = Person(1, {0, 0, -10});
    }
    EntityHandle Person(int32_t squad, FixedVector3 position) {
        EntityHandle e = Character(-1, squad, position);
        Frame.Set(e, Obstacle{squad, ObstacleType::Role});
        Damageable& d = Frame.Get<Damageable>(e);
        d.ReplyHealth = d.Armor = 0;
        d.Health = 100;
        return e;
    }
    int32_t HealthOf(EntityHandle e) { return Frame.Get<Damageable>(e).Health; }
    BulletRequest Shot(FixedNum range = 12) {
        BulletRequest shot;
        shot.Shooter = Shooter;
        shot.WeaponId = 1011;
        shot.BulletId = 5;
        shot.Speed = 3;
        shot.Width = FixedNum::FromRaw(13107); // 0.2
        shot.HarmInfo.Val = 10;
        shot.HarmInfo.SourceEntity = Shooter;
        shot.Direction = {0, 1};
        shot.StartPoint = {0, 1, -10};
        shot.HarmKey = 77;
        shot.Range = range;
        return shot;
    }
    // Runs some ticks. Returns the bullets' events to the client, without those of their creation.
    std::vector<const EventBulletEvent*> Fly(int ticks = 12) {
        Run(ticks);
        auto all = Raised<EventBulletEvent>();
        std::erase_if(all, [](const EventBulletEvent* event) { return event->IsAdd; });
        return all;
    }
};

bool Near(FixedNum a, FixedNum b) { return Abs(a - b) < FixedNum::FromRaw(100); }

TEST(Bullets, EndAtTheirRangeOrAWall) {
    const struct {
        FixedNum Range;
        bool IsPenetrateWall;
        FixedNum End;
        bool HitWall;
    } cases[] = {
        {5, false, -5, false},
        {FixedNum::FromRaw(14 * 65536), false, 4, false}, // a little into the wall
        {FixedNum::FromRaw(14 * 65536 + 16400), false, FixedNum::FromRaw(15 * 16384), true},
        {20, false, FixedNum::FromRaw(15 * 16384), true},
        {20, true, 10, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(ToText(c.Range));
        RangeBattle b;
        BulletRequest shot = b.Shot(c.Range);
        shot.IsPenetrateWall = c.IsPenetrateWall;
        WeaponShots::GenerateBullet(b.Frame, shot);
        auto told = b.Fly();
        ASSERT_EQ(told.size(), 1u);
        EXPECT_TRUE(Near(told[0]->Position.Z, c.End)) << ToText(told[0]->Position);
        EXPECT_EQ(told[0]->Bullet.HitWall, c.HitWall);
        EXPECT_EQ(told[0]->Bullet.RemoveType, c.HitWall ? ProjectileRemoveType::Hit : ProjectileRemoveType::OutOfRange);
        EXPECT_FALSE(told[0]->Other);
    }
}

TEST(Bullets, EndIfTheyDontMove) {
    RangeBattle b;
    BulletRequest still = b.Shot(), aimless = b.Shot();
    still.Speed = 0;
    aimless.Direction = {};
    WeaponShots::GenerateBullet(b.Frame, still);
    WeaponShots::GenerateBullet(b.Frame, aimless);
    EXPECT_EQ(b.Fly().size(), 2u);
}

TEST(Bullets, HitEnemiesInTheirPath) {
    enum Who { Mate, Dead, First, Second, Beside };
    struct Case {
        const char* Name;
        std::vector<Who> Hit;
        std::function<void(BulletRequest&)> Change;
    };
    const Case cases[] = {
        {"the nearest enemy", {First}, [](BulletRequest&) {}},
        {"all of them, once each", {First, Second}, [](BulletRequest& shot) { shot.IsPenetrate = true; }},
        {"with a wide shot also beside", {Beside}, [](BulletRequest& shot) { shot.Width = 2; }},
        {"between the outermost lines",
         {},
         [](BulletRequest& shot) {
             shot.Width = 5;
             shot.StartPoint.X = 3;
         }},
        {"but for more lines",
         {Beside},
         [](BulletRequest& shot) {
             shot.Width = 5;
             shot.StartPoint.X = 3;
             shot.RayNum = 5;
         }},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.Name);
        RangeBattle b;
        std::array people = {b.Person(1, {0, 0, -8}), b.Person(2, {0, 0, -7}), b.Person(2, {0, 0, -5}),
                             b.Person(3, {0, 0, 0}), b.Person(3, {1, 0, -6})};
        b.Frame.Get<CombatFsm>(people[Dead]).State = CombatState::Death;
        BulletRequest shot = b.Shot();
        c.Change(shot);
        WeaponShots::GenerateBullet(b.Frame, shot);
        std::vector<Who> hit;
        for (const EventBulletEvent* told : b.Fly())
            if (told->Other) hit.push_back(Who(std::find(people.begin(), people.end(), told->Other) - people.begin()));
        EXPECT_EQ(hit, c.Hit);
        for (int who = Mate; who <= Beside; ++who)
            EXPECT_EQ(b.HealthOf(people[size_t(who)]), std::count(c.Hit.begin(), c.Hit.end(), who) ? 90 : 100) << who;
        auto hits = b.Frame.Resolve(b.Frame.Get<KdaRecord>(b.Shooter).WeaponHitMap);
        EXPECT_EQ(hits.TryGet(1011) ? hits[1011] : 0, int32_t(c.Hit.size()));
    }
}

TEST(Bullets, StopAtTheTargetBeforeTheWall) {
    RangeBattle b;
    EntityHandle target = b.Person(2, {0, 0, 3});
    WeaponShots::GenerateBullet(b.Frame, b.Shot(20));
    auto told = b.Fly();
    ASSERT_EQ(told.size(), 1u);
    EXPECT_EQ(told[0]->Other, target);
    EXPECT_FALSE(told[0]->Bullet.HitWall);
    EXPECT_TRUE(Near(told[0]->Position.Z, FixedNum::FromRaw(170394))); // 3, less the target's radius
}

// The muzzle is ahead of the body: close to a wall, it can be inside the wall or behind it.
TEST(Bullets, DontStartBehindAWall) {
    for (auto [ahead, passes, harm] : {std::tuple(FixedNum(0), false, false),
                                       {FixedNum::Half(), false, false},
                                       {FixedNum::Half(), true, true},
                                       {FixedNum(1), false, false},
                                       {FixedNum(-6), false, false}}) {
        SCOPED_TRACE(ToText(ahead));
        RangeBattle b;
        b.Frame.Get<Pose3D>(b.Shooter).Position.Z = FixedNum::FromRaw(13 * 16384); // 3.25: 0.5 before the wall
        EntityHandle target = b.Person(2, {0, 0, 5});
        WeaponUtils::AddWeapon(b.Frame, b.Shooter, 1011, 0, -1, false);
        WeaponInst weapon = b.Frame.Get<WeaponContainer>(b.Shooter).Default;
        weapon.OffsetAngle = 0;
        weapon.BulletSpeed = 3; // it would pass the wall in the first tick
        WeaponData data = WeaponConfig::GetData(1011);
        data.LaunchPoint.Z += ahead;
        data.IsPenetrateWall = passes;
        b.Frame.Get<WeaponContainer>(b.Shooter).WeaponDirection = {0, 1};
        CombatFsmAttack::CreateBullet(b.Frame, b.Shooter, data, 10, 0, weapon);
        auto told = b.Fly();
        ASSERT_EQ(told.size(), 1u);
        EXPECT_EQ(b.HealthOf(target) < 100, harm);
        EXPECT_EQ(told[0]->Bullet.HitWall, !harm);
        EXPECT_EQ(told[0]->Position.Z < 4, !harm);
    }
}

TEST(Bullets, AreDeletedInZones) {
    RangeBattle b;
    EntityHandle target = b.Person(2, {0, 0, -2});
    _globals_& g = *b.Frame.Global();
    if (!g.DeleteFlyerDict) b.Frame.Allocate(g.DeleteFlyerDict);
    DeleteFlyerData zone;
    zone.InstId = 1;
    zone.Flag = 2;
    zone.Radius = 2;
    zone.V3 = {0, 0, -4};
    zone.Initiator = target;
    b.Frame.Resolve(g.DeleteFlyerDict).Add(1, zone);
    WeaponShots::GenerateBullet(b.Frame, b.Shot());
    auto told = b.Fly();
    ASSERT_EQ(told.size(), 1u);
    EXPECT_TRUE(told[0]->Bullet.IsBeingDeleted);
    EXPECT_EQ(told[0]->Position.Z, -4);
    EXPECT_EQ(b.HealthOf(target), 100);

    b.Frame.Resolve(g.DeleteFlyerDict)[1].Flag = 1; // zones don't affect their own squad
    WeaponShots::GenerateBullet(b.Frame, b.Shot());
    b.Fly();
    EXPECT_EQ(b.HealthOf(target), 90);
}

TEST(Bullets, CreatedDuringATickWaitForTheirRaycasts) {
    RangeBattle b;
    EntityHandle target = b.Person(2, {0, 0, -8});
    BulletRequest first = b.Shot();
    // Without a range query, its middle line has query id 0, the default of a new bullet.
    first.IsPenetrateWall = true;
    WeaponShots::GenerateBullet(b.Frame, first);
    GraphStub::Act = [&](Frame& frame) {
        BulletRequest shot = b.Shot();
        shot.StartPoint = {6, 1, 0};
        shot.HarmKey = 0;
        BulletMainSystem::GenerateBullet(frame, shot);
    };
    b.Fly();
    EXPECT_EQ(b.HealthOf(target), 90);
}

TEST(Bullets, FlyAlikeOnAnyNumberOfThreads) {
    uint64_t checksums[2];
    for (int threads : {1, 4}) {
        RangeBattle b(threads);
        for (int i = 0; i < 6; ++i) b.Person(2, {i * 2 - 6, 0, i % 3 - 2});
        for (int i = 0; i < 60; ++i) {
            BulletRequest shot = b.Shot();
            shot.Angle = i * 2 - 60;
            shot.RayNum = i % 4;
            shot.IsPenetrate = i % 2 == 0;
            shot.HarmKey = i;
            WeaponShots::GenerateBullet(b.Frame, shot);
        }
        b.Run(4);
        checksums[threads == 4] = b.Frame.Checksum();
    }
    EXPECT_EQ(checksums[0], checksums[1]);
}

MissileRequest MissileOf(RangeBattle& b, int32_t graph) {
    MissileRequest request;
    request.Initiator = b.Shooter;
    request.Point = {0, 1, -10};
    request.Direction = {0, 1};
    request.InitialSpeed = request.Acc = FixedNum::Half();
    request.MaxSpeed = 1;
    request.Lifetime = 12;
    request.Angle = 30;
    request.Distance = 20;
    request.Radius = FixedNum::FromRaw(6554);
    request.Health = 10;
    request.GraphId = graph;
    request.FindTargetDelayTick = 100;
    return request;
}
constexpr auto MissileEvents = {"SdMissileFindTargetEvent", "SdMissileLostTargetEvent", "SdMissileBlastEvent"};

TEST(Missiles, FlyStraightUntilTheirTimeIsUp) {
    RangeBattle b;
    MissileRequest request = MissileOf(b, AddListener(b, MissileEvents));
    request.InitialSpeed = 0;
    request.Acc = -FixedNum::Half(); // the sign is ignored
    MissileMainSystem::GenerateMissile(b.Frame, request);
    EntityHandle missile;
    for (auto [entity, component] : b.Frame.All<Missile>()) missile = entity;
    PhysicsCollider3D body;
    body.Shape = ColliderShape::Sphere;
    body.Radius = FixedNum::Half();
    b.Frame.Set(missile, body);
    const FixedNum& z = b.Frame.Get<Pose3D>(missile).Position.Z;
    for (int tick = 1; tick <= 12; ++tick) {
        if (tick == 6) b.Frame.Destroy(b.Shooter); // the initiator may be gone
        b.Run();
        EXPECT_EQ(z, tick - 10 - FixedNum::Half());
    }
    EXPECT_EQ(Heard(), Texts{});
    b.Run();
    EXPECT_EQ(Heard(), Texts{"SdMissileBlastEvent"});
    EXPECT_EQ(z, FixedNum::Half() * 3);
    EXPECT_TRUE(CommonUtils::IsRemove(b.Frame, missile));
}

TEST(Missiles, TurnToTheNearestEnemy) {
    RangeBattle b;
    b.Person(1, {0, 0, -8}); // a friend in the way
    EntityHandle enemy = b.Person(2, {4, 0, -2}), downed = b.Person(2, {1, 0, -9});
    b.Person(2, {-9, 0, 0});
    b.Frame.Get<CombatFsm>(downed).State = CombatState::Fall;
    MissileRequest request = MissileOf(b, AddListener(b, MissileEvents));
    request.FindTargetDelayTick = 0;
    request.Lifetime = 60;
    MissileMainSystem::GenerateMissile(b.Frame, request);
    Missile* missile = b.Frame.Singleton<Missile>();
    EXPECT_EQ(missile->Target, enemy);
    b.Run(12);
    EXPECT_EQ(Heard(), (Texts{"SdMissileFindTargetEvent", "SdMissileBlastEvent"}));
    EXPECT_LT(Distance(missile->TempPoint.XZ(), FixedVector2{4, -2}), FixedNum::Half());

    missile->Target = enemy;
    EXPECT_EQ(MissileThreadSystem::CheckTarget(b.Frame, *missile), enemy);
    b.Frame.Get<CombatFsm>(enemy).State = CombatState::Ghost;
    EXPECT_FALSE(MissileThreadSystem::CheckTarget(b.Frame, *missile));
}

TEST(Turrets, ActUntilTheyEnd) {
    struct Case {
        const char* Name;
        int Acts; // in ten ticks
        std::function<void(RangeBattle&, Damageable&)> Change;
    };
    const Case cases[] = {
        {"their time is up", 6, [](RangeBattle&, Damageable&) {}},
        {"destroyed", 0, [](RangeBattle&, Damageable& d) { d.Health = d.ReplyHealth = 0; }},
        {"only half destroyed", 6, [](RangeBattle&, Damageable& d) { d.Health = 0; }},
        {"owner at the edge", 6,
         [](RangeBattle& b, Damageable&) { b.Frame.Get<Pose3D>(b.Shooter).Position = {4, 9, -6}; }},
        {"owner too far", 0, [](RangeBattle& b, Damageable&) { b.Frame.Get<Pose3D>(b.Shooter).Position = {5, 0, -6}; }},
        {"owner gone", 6, [](RangeBattle& b, Damageable&) { b.Frame.Destroy(b.Shooter); }},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.Name);
        RangeBattle b;
        TurretRequest request;
        request.Initiator = b.Shooter;
        request.Point = {0, 0, -6};
        request.StartTime = 1;
        request.Lifetime = 8;
        request.Health = 20;
        request.Armor = 5;
        request.ExploderDistance = 4;
        request.GraphId = AddListener(b, {"SdTurretUpdateEvent"});
        TurretMainSystem::GenerateTurret(b.Frame, request);
        c.Change(b, b.Frame.Get<Damageable>((*b.Frame.All<Turret>().begin()).Entity));
        b.Run(10);
        EXPECT_EQ(Heard().size(), size_t(c.Acts));
    }
}

TEST(ThrownProps, FlyRollRestAndExplode) {
    RangeBattle b;
    EditTable<TacticalPropConfig>(b, "Prop/TacticalPropConfig", [](TacticalPropConfig& table) {
        table.TacticalProps[0].HorizontalSpeed = 30;
        table.TacticalProps[0].RollTime = 10;
        table.TacticalProps[0].LandingDuration = 2;
    });
    EntityHandle prop = b.Frame.Create(PrototypeConfig::GetPrototype("Grenade"));
    TacticalProp& tac = b.Frame.Get<TacticalProp>(prop);
    tac.Id = 2001;
    tac.CreateTime = 100;
    tac.LandingTime2 = 103;
    tac.LandingTime = 113;
    tac.RollDistance = 1;
    tac.Direction = {0, 5};
    StateDevSystem::AddStateDev(b.Frame, prop, AddListener(b, {"SdTacLandingEvent", "SdTacBlastEvent"}), 0);
    const FixedNum& z = b.Frame.Get<Pose3D>(prop).Position.Z;
    b.Run(3);
    EXPECT_EQ(z, 3);
    b.Run(1);
    EXPECT_TRUE(Near(z, 3 + FixedNum(18) / FixedNum(100)));
    b.Run(8);
    EXPECT_EQ(Heard(), Texts{});
    b.Run(1);
    EXPECT_TRUE(Near(z, 3 + FixedNum(9) / FixedNum(10)));
    b.Run(2);
    EXPECT_EQ(Heard(), Texts(3, "SdTacLandingEvent"));
    b.Run(1);
    EXPECT_EQ(Heard(), Texts{"SdTacBlastEvent"});
    EXPECT_TRUE(CommonUtils::IsRemove(b.Frame, prop));
    b.Run(2);
    EXPECT_EQ(Heard(), Texts{});
}

} // namespace
} // namespace sim::tests
