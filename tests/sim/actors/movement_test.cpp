#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "lockstep/frame/core_systems.h"
#include "sim/actors/avatar_thread_system.h"
#include "sim/actors/forbidden_system.h"
#include "sim/actors/movement_main_system.h"
#include "sim/actors/transfer_utils.h"
#include "sim/model/events.h"
#include "sim/model/exclude_collision.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/setup/system_makers.h"
#include "sim/tables/interaction_config.h"
#include "sim/tables/movable_config.h"
#include "tests/sim/battle_fixture.h"
#include "tests/sim/box_map.h"

namespace sim {

namespace tests {
namespace {

constexpr auto Physics = lockstep::CreatePhysicsSystem3D;

double Real(FixedNum n) { return double(n.Raw) / 65536; }

// Characters that walk in given directions.
class Walk : public Battle {
  public:
    explicit Walk(const SimMap* map = nullptr, int threads = 1)
        : Battle({Physics, MovementThreadSystem::Create}, threads, map), m_map(Context.Config().Map) {}

    EntityHandle Person(FixedVector3 position, int32_t speed = 5) {
        EntityHandle e = Character(-1, 1, position);
        Movable& m = Frame.Get<Movable>(e);
        m.MaxMoveSpeed = m.CurrMaxMoveSpeed = speed;
        return e;
    }
    void Head(EntityHandle e, double x, double z) { Frame.Get<Movable>(e).Move = {Fixed(x), Fixed(z)}; }
    FixedVector2 At(EntityHandle e) { return Frame.Get<Pose3D>(e).Position.XZ(); }

    // How deep a character's centre is inside a static collider; below 0: outside.
    double Depth(EntityHandle e) {
        double deepest = -10;
        for (const StaticCollider3D& c : m_map->StaticColliders) {
            if (c.Position.Y < 0) continue; // the ground
            FixedVector3 p = c.Orientation.Conjugate() * (Frame.Get<Pose3D>(e).Position - c.Position);
            double x = std::abs(Real(p.X)), z = std::abs(Real(p.Z));
            deepest = std::max(deepest, c.Shape == ColliderShape::Box
                                            ? std::min(Real(c.HalfExtents.X) - x, Real(c.HalfExtents.Z) - z)
                                            : Real(c.Radius) - std::hypot(x, z));
        }
        return deepest;
    }

  private:
    const SimMap* m_map;
};

// Four rooms with doors 1.5 wide between them, and obstacles in the rooms' outer corners.
SimMap House() {
    std::vector<GroundBox> boxes = {{0, 12, 12, 0.25}, {0, -12, 12, 0.25}, {12, 0, 0.25, 12}, {-12, 0, 0.25, 12}};
    for (auto [middle, half] : {std::pair(-9.375, 2.625), {0, 5.25}, {9.375, 2.625}}) {
        boxes.push_back({0, middle, 0.25, half});
        boxes.push_back({middle, 0, half, 0.25});
    }
    boxes.insert(boxes.end(), {{9, 9, 0.5, 0.5},
                               {10, 9, 0.5, 0.5},
                               {-9, 9, 2, 0.25, 30},
                               {-9, -9, 0.5, 0.5, 45},
                               {9, -9, 0.25, 2},
                               {10.5, -10, 1.25, 0.25}});
    return BoxMap(boxes);
}

TEST(Movement, ObstaclesStopCharactersWithoutTrappingThem) {
    const SimMap house = House();
    struct {
        const SimMap* Map;
        int32_t Speed, People;
    } const cases[] = {{nullptr, 5, 1}, {&house, 5, 1}, {&house, 12, 1}, {&house, 5, 20}, {&house, 12, 20}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << (c.Map ? "house" : "small") << " speed " << c.Speed << " people "
                                        << c.People);
        Walk walk(c.Map);
        std::vector<EntityHandle> people;
        for (int i = 0; i < c.People; ++i) people.push_back(walk.Person({i % 4 - 5, 0, i / 4 - 9}, c.Speed));
        std::mt19937 random(3);
        for (int round = 0; round < 100; ++round) {
            // Each walks in a random direction, then back.
            std::vector<double> angles;
            for (EntityHandle e : people) {
                angles.push_back(double(random() % 16) * 0.3927 + double(random() % 100) / 500);
                walk.Head(e, std::cos(angles.back()), std::sin(angles.back()));
            }
            for (int t = 0; t < 50; ++t) {
                walk.Run();
                for (size_t i = size_t(t % 5); i < people.size(); i += 5)
                    ASSERT_LT(walk.Depth(people[i]), 0) << "round " << round;
            }
            const FixedVector2 start = walk.At(people[0]);
            for (size_t i = 0; i < people.size(); ++i) walk.Head(people[i], -std::cos(angles[i]), -std::sin(angles[i]));
            walk.Run(10);
            if (c.People == 1) {
                ASSERT_GT(Real(Distance(start, walk.At(people[0]))), 0.3) << "round " << round;
            }
        }
    }
}

TEST(Movement, CharactersGetThroughDoorsFromAnywhere) {
    const SimMap house = House();
    Walk walk(&house);
    EntityHandle e = walk.Person({6, 0, 6});
    auto reach = [&](double x, double z) {
        const FixedVector2 goal = {Fixed(x), Fixed(z)};
        for (int t = 0; t < 150; ++t) {
            const FixedVector2 offset = goal - walk.At(e);
            if (offset.Length() < Fixed(0.3)) return true;
            walk.Frame.Get<Movable>(e).Move = offset.Normalized();
            walk.Run();
        }
        return false;
    };
    std::mt19937 random(5);
    auto part = [&] { return 1 + double(random() % 64) / 10; }; // coordinate in a room, without its outer corner
    int x = 1, z = 1;                                           // signs of the coordinates of the current room
    for (int i = 0; i < 200; ++i) {
        ASSERT_TRUE(reach(x * part(), z * part())) << "place " << i;
        const bool isAlongX = random() % 2;
        ASSERT_TRUE(isAlongX ? reach(0, z * 6) : reach(x * 6, 0)) << "door " << i;
        (isAlongX ? x : z) *= -1;
    }
}

// The client's prediction, other compilers, processors and numbers of threads must reach the same bits.
TEST(Movement, EveryPeerGetsTheSameBits) {
    const SimMap house = House();
    for (int threads : {1, 4}) {
        Walk walk(&house, threads);
        std::vector<EntityHandle> people;
        for (int i = 0; i < 12; ++i) people.push_back(walk.Person({i % 4 * 2 - 9, 0, i / 4 * 2 - 9}, 3 + i));
        walk.Frame.Set(people[0], AvatarExcludeCollision{0, true});
        SessionRandom random = SessionRandom::FromSeed(9);
        uint64_t hash = 0;
        for (int t = 0; t < 2000; ++t) {
            for (EntityHandle e : people) {
                if (random.Next(0, 20) != 0) continue;
                const int32_t x = random.Next(-65536, 65537), z = random.Next(-65536, 65537);
                walk.Frame.Get<Movable>(e).Move = {FixedNum::FromRaw(x), FixedNum::FromRaw(z)};
            }
            walk.Run();
            for (EntityHandle e : people)
                for (FixedNum part : {walk.At(e).X, walk.At(e).Y}) hash = (hash ^ uint64_t(part.Raw)) * 1099511628211u;
        }
        // May only change if the rules of movement or collision do.
        EXPECT_EQ(hash, 1401807642649171134u) << threads;
    }
}

TEST(Movement, SlidesAlongColliders) {
    const SimMap wall = BoxMap({{0, 4, 5, 0.25}});
    struct {
        double DirX, DirZ, X, Z; // direction, and the position after 30 ticks from (0, 2)
    } const cases[] = {
        {0, 0, 0, 2},         {1, 0, 4.92, 2}, // free
        {0, 1, 0, 3.42},                       // straight into the wall: no further
        {0.1, 1, 3.64, 3.41},                  // nearly straight: slides along it at full speed
        {0, -1, 0, -2.92},
    };
    for (const auto& c : cases) {
        Walk walk(&wall);
        EntityHandle e = walk.Person({0, 0, 2});
        walk.Head(e, c.DirX, c.DirZ);
        walk.Run(30);
        EXPECT_NEAR(Real(walk.At(e).X), c.X, 0.1) << c.DirX << " " << c.DirZ;
        EXPECT_NEAR(Real(walk.At(e).Y), c.Z, 0.1) << c.DirX << " " << c.DirZ;
    }
}

TEST(Movement, CharactersCollideUnlessExcluded) {
    struct {
        AvatarExcludeCollision Exclude; // of the person in the way
        bool IsPassed;                  // by a person of squad 1
    } const cases[] = {{{0, true}, true}, {{1, true}, true}, {{3, true}, false}, {{0, false}, false}};
    for (const auto& c : cases) {
        const SimMap open = BoxMap({});
        Walk walk(&open);
        EntityHandle walker = walk.Person({0, 0, 0}), other = walk.Person({0, 0, 2}, 0);
        walk.Frame.Set(other, c.Exclude);
        walk.Head(walker, 0, 1);
        walk.Run(60);
        EXPECT_EQ(walk.At(walker).Y > 3, c.IsPassed) << c.Exclude.Flag;
    }
}

TEST(Movement, SpeedApproachesItsLimitInSteps) {
    const SimMap open = BoxMap({});
    Walk walk(&open);
    EntityHandle e = walk.Person({});
    Movable& m = walk.Frame.Get<Movable>(e);
    MovableConfig::Acceleration1 = 2;
    m.CurrMaxMoveSpeed = 0;
    for (int32_t speed : {2, 4, 5, 5}) {
        walk.Run();
        EXPECT_EQ(m.CurrMaxMoveSpeed, FixedNum(speed));
    }
    m.MaxMoveSpeed = 2;
    walk.Run();
    EXPECT_EQ(m.CurrMaxMoveSpeed, FixedNum(3));
    m.MaxMoveSpeed = 0;
    walk.Run();
    EXPECT_EQ(m.CurrMaxMoveSpeed, FixedNum(0));
}

TEST(Movement, KnockBackBansActionsUntilItEnds) {
    using MovementMainSystem::Repel;
    const SimMap open = BoxMap({});
    Walk walk(&open);
    EntityHandle e = walk.Person({});
    Movable& m = walk.Frame.Get<Movable>(e);
    m.Mass = 10;
    auto isBanned = [&] { return ForbiddenSystem::CheckForbiddenAction(walk.Frame, e, ForbiddenType::Attack); };
    EXPECT_FALSE(Repel(walk.Frame, e, {0, 1}, 10, 3)); // the force isn't above the entity's mass
    MovementMainSystem::ChangeCanBeingRepel(walk.Frame, e, 1);
    EXPECT_FALSE(Repel(walk.Frame, e, {0, 1}, 1010, 3));
    EXPECT_EQ(MovementMainSystem::ChangeCanBeingRepel(walk.Frame, e, -5), 0);

    EXPECT_TRUE(Repel(walk.Frame, e, {0, 2}, 1010, 3));
    EXPECT_NEAR(Real(m.ControlSpeed), 10, 0.01); // a third of a unit per tick
    EXPECT_EQ(MovementMainSystem::ForcedMove(walk.Frame, e, {1, 0}, 5, 9, 0), 0);
    for (int tick = 0; tick < 4; ++tick) {
        EXPECT_TRUE(isBanned()) << tick;
        walk.Run();
    }
    EXPECT_FALSE(isBanned());
    EXPECT_EQ(m.ControlType, ControlType::None);
    EXPECT_NEAR(Real(walk.At(e).Y), 4 / 3.0, 0.02);
    EXPECT_EQ(m.Velocity, FixedVector3());
}

TEST(Movement, ForcedMovesSpeedUpAndStop) {
    const SimMap open = BoxMap({});
    Walk walk(&open);
    EntityHandle e = walk.Person({});
    Movable& m = walk.Frame.Get<Movable>(e);
    EXPECT_EQ(MovementMainSystem::ForcedMove(walk.Frame, e, {}, 5, 0, 0), 0);
    m.Forward = {1, 0}; // no direction and no stick input: moves ahead
    EXPECT_EQ(MovementMainSystem::ForcedMove(walk.Frame, e, {}, 3, 10, 3), walk.Frame.Number() + 10);
    EXPECT_FALSE(MovementMainSystem::Repel(walk.Frame, e, {0, 1}, 5000, 3));
    walk.Run(4);
    EXPECT_EQ(m.ControlSpeed, FixedNum(15));
    EXPECT_NEAR(Real(walk.At(e).X), (6 + 9 + 12 + 15) / 30.0, 0.01);
    MovementMainSystem::StopForcedMove(walk.Frame, e);
    walk.Run();
    EXPECT_NEAR(Real(walk.At(e).X), (6 + 9 + 12 + 15) / 30.0, 0.01);
}

TEST(Movement, DeadAndBannedCharactersDontMove) {
    const SimMap open = BoxMap({});
    Walk walk(&open);
    EntityHandle dead = walk.Person({0, 0, 0}), banned = walk.Person({5, 0, 0}), free = walk.Person({9, 0, 0});
    walk.Frame.Get<CombatFsm>(dead).State = CombatState::Death;
    ForbiddenSystem::AddForbiddenAction(walk.Frame, banned, ForbiddenType::Move);
    for (EntityHandle e : {dead, banned, free}) {
        walk.Head(e, 1, 0);
        walk.Frame.Get<Movable>(e).Forward = {1, 0};
    }
    walk.Run(20);
    EXPECT_EQ(walk.At(dead).X, FixedNum(0));
    EXPECT_EQ(walk.At(banned).X, FixedNum(5));
    EXPECT_GT(walk.At(free).X, FixedNum(11));
    auto facing = [&](EntityHandle e) { return Real(walk.Frame.Get<Pose3D>(e).Forward().X); };
    EXPECT_NEAR(facing(dead), 0, 0.001);
    EXPECT_NEAR(facing(banned), 1, 0.001); // it may still turn
    EXPECT_NEAR(facing(free), 1, 0.001);
}

TEST(Movement, RunningCostsVigourWhichRecovers) {
    Battle b({AvatarThreadSystem::Create, MovementMainSystem::Create, EntityCommandBufferSystem::Create});
    EntityHandle e = b.Character(-1, 1);
    Movable& m = b.Frame.Get<Movable>(e);
    Avatar& avatar = b.Frame.Get<Avatar>(e);
    avatar.Vigor = 2;
    avatar.MaxVigor = 100;
    b.Frame.Get<AvatarRecover>(e).LastRecoverVigorTic = b.Frame.Number();
    m.CanInRunning = m.CanInRunning2 = true;
    m.Move = {0, 1};
    b.Run(2);
    EXPECT_TRUE(m.InRunning);
    EXPECT_EQ(avatar.Vigor, 0);
    EXPECT_EQ(b.Raised<EventAvatarPropertyChange>().size(), 2u);
    b.Run();
    EXPECT_FALSE(m.InRunning);
    const int32_t stopped = b.Frame.Number();
    while (avatar.Vigor == 0 && b.Frame.Number() < stopped + 20) b.Run();
    EXPECT_GT(avatar.Vigor, 0);
    for (CombatState state : {CombatState::Aim, CombatState::Attack, CombatState::Death}) {
        b.Frame.Get<CombatFsm>(e).State = state;
        EXPECT_FALSE(MovementMainSystem::CanRunning(b.Frame, e));
    }
}

TEST(Movement, StandingStillBeginsAndEnds) {
    Battle b({MovementMainSystem::Create});
    EntityHandle e = b.Character(-1, 1);
    b.Frame.Get<ParamContainer>(e).CanStillness = true;
    Movable& m = b.Frame.Get<Movable>(e);
    b.Run(3);
    EXPECT_EQ(m.StartStillnessTick, b.Frame.Number() - 2);
    m.Move = {0, 1};
    b.Run();
    EXPECT_EQ(m.StartStillnessTick, 0);
    m.Move = {};
    b.Frame.Get<ParamContainer>(e).CanStillness = false;
    b.Run();
    EXPECT_EQ(m.StartStillnessTick, 0);
}

TEST(Movement, RopesPullWhenTaut) {
    const SimMap open = BoxMap({});
    Battle b({Physics, MovementThreadSystem::Create, MovementMainSystem::Create}, 1, &open);
    EntityHandle puller = b.Character(-1, 1), pulled = b.Character(-1, 2, {0, 0, -2});
    Movable& m = b.Frame.Get<Movable>(puller);
    m.MaxMoveSpeed = m.CurrMaxMoveSpeed = 3;
    m.Move = {0, 1};
    m.RopeControlledPlayer = pulled;
    m.MinControlDistance = 4;
    auto z = [&](EntityHandle e) { return Real(b.Frame.Get<Pose3D>(e).Position.Z); };
    b.Run(15);
    EXPECT_EQ(z(pulled), -2);
    b.Run(60);
    EXPECT_NEAR(z(puller) - z(pulled), 4, 0.3);
}

TEST(Transfer, ArrivesInEqualSteps) {
    Battle b({TransferSystem::Create});
    EntityHandle e = b.Character(-1, 1);
    InteractionConfig::TransferSpeed1 = 3;
    const Pose3D& pose = b.Frame.Get<Pose3D>(e);
    const Transfer& transfer = b.Frame.Get<Transfer>(e);

    EXPECT_TRUE(TransferUtils::TransferTarget(b.Frame, e, {10, 0, 0}, 7, 100)); // the table caps the speed
    EXPECT_EQ(transfer.Tick, 3);
    EXPECT_TRUE(TransferUtils::InTransfer(b.Frame, e));
    EXPECT_FALSE(TransferUtils::TransferTarget(b.Frame, e, {}, 7, 1));
    for (double x : {10 / 3.0, 20 / 3.0, 10.0}) {
        b.Run();
        EXPECT_NEAR(Real(pose.Position.X), x, 0.001);
    }
    EXPECT_EQ(pose.Position.X, FixedNum(10));
    EXPECT_FALSE(TransferUtils::InTransfer(b.Frame, e));

    TransferUtils::TransferTarget(b.Frame, e, {11, 0, 0}, 7, 0); // less than the distance of one tick
    EXPECT_EQ(transfer.Total, 0);
    b.Run();
    EXPECT_EQ(pose.Position.X, FixedNum(11));

    TransferUtils::TransferTarget(b.Frame, e, {0, 0, 0}, 7, 1);
    b.Frame.Get<CombatFsm>(e).State = CombatState::Death; // death ends the transfer at its end point
    b.Run();
    EXPECT_EQ(pose.Position.X, FixedNum(0));
    EXPECT_EQ(transfer.Tick, 0);
}

} // namespace
} // namespace tests
} // namespace sim
