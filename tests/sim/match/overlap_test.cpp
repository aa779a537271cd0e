#include <gtest/gtest.h>

#include "lockstep/frame/core_systems.h"
#include "sim/match/overlap_utils.h"
#include "sim/model/exclude_collision.h"
#include "tests/sim/battle_fixture.h"

namespace sim::tests {
namespace {

// Top view; the caster looks up, and there is a wall in front of W:
//      W
//      B
//      A
//    D X M        (D: knocked down, X: dead, M: teammate)
//      caster
//      Z
struct OverlapTest : testing::Test {
    Battle B{&CreatePhysicsSystem3D};
    const FixedVector3 Start{0, 1, -6};
    std::map<int32_t, std::string> EntityNames;
    EntityHandle Caster = Put("caster", 1, {0, 0, -6});

    OverlapTest() {
        Put("A", 2, {0, 0, -3});
        Put("B", 2, {0, 0, -1});
        Put("W", 2, {0, 0, 6});
        Put("Z", 2, {0, 0, FixedNum(-9) - FixedNum::Half()});
        Put("M", 1, {2, 0, -4});
        B.Frame.Get<CombatFsm>(Put("D", 2, {-2, 0, -4})).State = CombatState::Fall;
        B.Frame.Get<CombatFsm>(Put("X", 2, {-1, 0, -4})).State = CombatState::Death;
        B.Run();
    }
    EntityHandle Put(const char* name, int32_t squad, FixedVector3 position, ObstacleType type = ObstacleType::Role) {
        EntityHandle e = B.Character(-1, squad, position);
        B.Frame.Get<Obstacle>(e) = {squad, type};
        EntityNames[e.Index] = name;
        return e;
    }
    std::string Names(const std::vector<EntityHandle>& entities) const {
        std::string all;
        for (EntityHandle e : entities) all += (all.empty() ? "" : " ") + EntityNames.at(e.Index);
        return all;
    }
};

struct Options {
    int32_t Type = 1;
    bool IsPenetrate = true, IsPenetrateWall = false, IsPartitionWall = false, IncludeSelf = false, IncludeFall = false;
};

TEST_F(OverlapTest, FindsTargetsInASector) {
    struct Case {
        const char* Expected;
        FixedNum Angle;
        Options With;
    };
    for (const Case& c : {Case{"A B", 180, {}},
                          {"A", 180, {.IsPenetrate = false}}, // A blocks the line to B
                          {"M", 180, {.Type = 2}},
                          {"caster M", 180, {.Type = 2, .IncludeSelf = true}},
                          {"D A B", 180, {.IncludeFall = true}},
                          {"A B", 180, {.IsPenetrateWall = true}}, // W is still hidden from the caster
                          {"A B W", 180, {.IsPenetrateWall = true, .IsPartitionWall = true}},
                          {"A Z B", 360, {}},
                          {"M A B", 120, {.Type = 0}},
                          {"A B", 60, {.Type = 0}}}) {
        std::vector<EntityHandle> found;
        OverlapUtils::CheckSector(B.Frame, Caster, 1, found, Start, {0, 1}, 13, c.Angle, c.With.IsPenetrate,
                                  c.With.IsPenetrateWall, c.With.Type, c.With.IncludeSelf, c.With.IsPartitionWall,
                                  c.With.IncludeFall);
        EXPECT_EQ(Names(found), c.Expected) << c.Angle.ToInt() << " degrees, type " << c.With.Type;
    }
}

TEST_F(OverlapTest, FindsEntitiesOnTheEdgeOfASector) {
    for (auto [name, type, x] : {std::tuple("object", ObstacleType::Damageable, 4), {"npc", ObstacleType::Npc, -4}})
        B.Frame.Get<Damageable>(Put(name, 2, {x, 0, -2}, type)).InvincibleTime = 9;
    B.Run();
    std::vector<EntityHandle> found;
    OverlapUtils::CheckSector(B.Frame, Caster, 1, found, Start, {0, 1}, 13, 90, true, false, 1, false, false, false);
    EXPECT_EQ(Names(found), "D A B object"); // D is knocked down, but touched by the edge
}

TEST_F(OverlapTest, FindsTargetsInARectangle) {
    auto find = [&](FixedVector3 start, FixedNum length, FixedNum width) {
        std::vector<EntityHandle> found;
        OverlapUtils::CheckRect(B.Frame, Caster, found, start, {0, 1}, length, width, true, true, 0, false, false,
                                false);
        return Names(found);
    };
    EXPECT_EQ(find(Start, 8, 2), "A Z"); // the rectangle is centred on the start
    EXPECT_EQ(find(Start, 8, 5), "M A Z");
    EXPECT_EQ(find({0, 1, 6}, 8, 2), ""); // the caster has no line of sight to the start
}

TEST_F(OverlapTest, WallsBlockButBushesDont) {
    EntityHandle behindBush = Put("hidden", 2, {-8, 0, 11}), behindWall = Put("walled", 2, {3, 0, 6});
    B.Run();
    EXPECT_FALSE(OverlapUtils::IsBlocked(B.Frame, 1, behindBush, {-8, 1, 4}, false));
    EXPECT_TRUE(OverlapUtils::IsBlocked(B.Frame, 1, behindWall, {3, 1, 2}, true));
    EXPECT_FALSE(OverlapUtils::IsBlocked(B.Frame, 1, behindWall, {3, 4, 2}, true)); // above the wall
}

} // namespace
} // namespace sim::tests
