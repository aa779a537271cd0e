#include "common/errors.h"
#include "sim/model/bullet.h"
#include "sim/model/missile.h"
#include "sim/model/turret.h"
#include "tests/sim/nodes/nodes_battle.h"

// Graph nodes for bullets, missiles and turrets.
using namespace sim;
using namespace sim::tests;

namespace {

template <class T>
std::string Direction(const T& object) {
    if constexpr (requires { object.MoveDirection; })
        return ToText(object.MoveDirection);
    else
        return ToText(object.Direction);
}
template <class T>
std::string Made(NodeBattle& b) { // initiator, position and direction
    std::string text;
    for (auto [entity, object] : b.Frame.All<T>())
        text += Join(object->Initiator, b.Get<Pose3D>(entity).Position) + " " + Direction(*object);
    return text;
}
void TurnRight(NodeBattle& b) {
    b.Get<Pose3D>(b.Me) = {{1, 0, 0}, FixedQuaternion::AngleAxis(90, FixedVector3::Up())};
    b.Get<Movable>(b.Me).Forward = {1, 0};
}

TEST(ProjectileNodes, Missile) {
#define MISSILE R"("Class": "SdCreateMissile", "HarmInfo": "test.Harm", "Heath": 5)"
    CheckNodes({
        {MISSILE, "me (1, 0, 0) (1, 0)", Made<Missile>, TurnRight},
        {MISSILE R"(, "Direction": [0.0001, 0])", "me (0, 0, 0) (0, 1)", Made<Missile>},
        {MISSILE R"(, "Direction": [0.01, 0], "Source": "test.Other")", "other (0, 0, 2) (1, 0)", Made<Missile>},
    });
    NodeBattle b;
    TurnRight(b);
    b.Node(MISSILE R"(, "LaunchPoint": [0, 1, 2])");
    for (auto [entity, missile] : b.Frame.All<Missile>()) {
        FixedVector3 off = b.Get<Pose3D>(entity).Position - FixedVector3{3, 1, 0};
        EXPECT_LT(off.Length(), FixedNum::FromRaw(700)); // about 0.01
        EXPECT_EQ(Join(missile->Lifetime, missile->Interval, missile->CurrSpeed), "90 3 0.5");
        EXPECT_EQ(b.Get<Damageable>(entity).Health, 5);
    }
}

TEST(ProjectileNodes, Turret) {
    NodeBattle b;
    b.Node(R"("Class": "SdCreateTurret", "HarmInfo": "test.Harm", "ExploderDistance": 9, "LiftTime": 60,
              "Position": [3, 4])");
    Turret* turret = b.Frame.Singleton<Turret>();
    ASSERT_TRUE(turret);
    for (auto [entity, found] : b.Frame.All<Turret>())
        EXPECT_EQ(
            Join(b.Get<Pose3D>(entity).Position, b.Get<Damageable>(entity).Health, b.Get<Damageable>(entity).Armor),
            "(3, 0, 4) 100 0");
    b.NodeOn(b.Other, R"("Class": "SdRemoveTurret")");
    EXPECT_FALSE(turret->IsBlast);
    b.Node(R"("Class": "SdRemoveTurret")");
    EXPECT_TRUE(turret->IsBlast);
}

TEST(ProjectileNodes, Bullet) {
#define BULLET R"("Class": "SdCreateBullet", "HarmInfo": "test.Harm", "WeaponId": 1011, "BulletId": 501)"
    CheckNodes({
        {BULLET R"(, "Direction": [3, 4], "Next": "note"}, "note": {"Class": "TestNote", "V2": "node.BackDirection")",
         "(0.6, 0.8)"},
        {BULLET R"(, "Direction": [1, 0], "Target": "test.Other")", "me (0, 0, 0) (0, 1)", Made<Bullet>},
        {BULLET R"(, "Direction": [1, 0], "Target": "test.Nobody", "RayNum": 0)", "me (0, 0, 0) (1, 0)", Made<Bullet>},
    });
    NodeBattle b;
    EXPECT_THROW(b.Node(R"("Class": "SdCreateBullet", "HarmInfo": "test.Harm", "WeaponId": 1011)"), common::Error);
    EXPECT_EQ(b.Frame.CountOf<Bullet>(), 0);
    b.Node(BULLET);
    for (auto [entity, bullet] : b.Frame.All<Bullet>()) {
        EXPECT_EQ(bullet->HarmKey, 100);
        b.NodeOn(entity, R"("Class": "SdRemoveBullet", "Target": "test.Nobody")");
        EXPECT_TRUE(b.Get<BulletHit>(entity).IsRemove);
    }
    b.Node(R"("Class": "SdRemoveBullet")"); // Me isn't a bullet: no effect
    b.Node(BULLET R"(, "RayNum": 2147483647)");
    b.Run(2); // must terminate
}

} // namespace
