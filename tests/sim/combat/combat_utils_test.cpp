#include "sim/combat/combat_utils.h"

#include <gtest/gtest.h>

#include "tests/sim/battle_fixture.h"

namespace sim::tests {
namespace {

using namespace CombatUtils;

bool Near(FixedVector3 a, FixedVector3 b) { return Distance(a, b) < FixedNum::FromRaw(200); }

TEST(CombatUtils, ConvertsBetweenSecondsAndTicks) {
    Battle b;
    EXPECT_EQ(GetFrameValBySecond(FixedNum::Half()), 15);
    EXPECT_EQ(GetFrameValBySecond(FixedNum::FromRaw(-655)), -1);
    EXPECT_EQ(GetSpeedValByFrame(GetSpeedValBySecond(30)), 30);
}

TEST(CombatUtils, RotatesPointsAndDirections) {
    FixedVector2 right = GetDirection(90, {0, 1});
    EXPECT_TRUE(Near(FromXZ(right), {1, 0, 0}));
    EXPECT_EQ(GetDirection(0, {3, 4}), (FixedVector2{3, 4}));

    EXPECT_TRUE(Near(GetPoint({0, 0, 1}, {90, 90, 0}), {0, -1, 0})); // rotates about X first, so that Y changes nothing
    EXPECT_TRUE(Near(RotateRound({2, 0, 1}, 90, {1, 0, 1}), {1, 0, 0}));
    EXPECT_EQ(TransformPointWithDir({1, 2, 3}, {5, 5, 5}, {}), (FixedVector3{1, 2, 3}));
    FixedVector3 world = TransformPoint({4, 0, 4}, {1, 0, 2}, {0, 30, 0});
    EXPECT_TRUE(Near(InverseTransformPoint({4, 0, 4}, world, {0, 30, 0}), {1, 0, 2}));
}

TEST(CombatUtils, MatchesStatesByMask) {
    ICombatState mask = ICombatState::Idle | ICombatState::Death;
    EXPECT_TRUE(InState(mask, CombatState::Death));
    EXPECT_FALSE(InState(mask, CombatState::Aim));
    EXPECT_FALSE(InState(ICombatState(-1), CombatState::Any));
}

TEST(CombatUtils, KeepsEntitiesInOrderOfDistance) {
    Battle b;
    EntityHandle at3 = b.Character(-1, 1, {3, 0, 0}), at1 = b.Character(-1, 1, {0, 9, 1}),
                 alsoAt3 = b.Character(-1, 1, {0, 0, -3}), nowhere = b.Frame.Create();
    std::vector<EntityHandle> list;
    for (EntityHandle e : {at3, at1, alsoAt3, at3, nowhere}) PushToEntities(b.Frame, list, e, {});
    EXPECT_EQ(list, (std::vector{at1, alsoAt3, at3})); // at equal distance, the one added last comes first
}

} // namespace
} // namespace sim::tests
