/*
 * Calls the shared helpers directly on a battle without extra systems and checks what they return
 * and what they change in the frame. The helpers work on whichever components an entity has, so
 * the tests add components step by step and watch the results change. Covered are facing, marking
 * entities for removal, delayed creation and building components from the tables.
 */
#include <gtest/gtest.h>

#include "sim/model/delay_create.h"
#include "sim/model/poison_circle.h"
#include "sim/model/qrandom.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/component_util.h"
#include "sim/runtime/generate_entity_utils.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/avatar_config.h"
#include "tests/sim/battle_fixture.h"

// Helper functions that all systems share.
namespace sim::tests {
namespace {

TEST(TransformUtils, FacingUsesAvailableComponents) {
    Battle b{&NoSystem};
    const FixedVector2 right{1, 0}, ahead{0, 1}, back{0, -1};
    const FixedQuaternion looksRight = FixedQuaternion::LookRotation(right);
    EntityHandle nothing = b.Frame.Create(), stands = b.Frame.Create(), moves = b.Frame.Create();
    // Without a pose there are fallbacks instead of errors: the facing is (0, 1), a requested
    // direction is returned as it is, and setting a position gives zero.
    EXPECT_EQ(TransformUtils::Forward(b.Frame, nothing), ahead);
    EXPECT_EQ(TransformUtils::Rotation(b.Frame, nothing, right), right);
    EXPECT_EQ(TransformUtils::SetPosition(b.Frame, nothing, {1, 2, 3}), FixedVector3());

    // Turning a direction into a quaternion and back loses a little in fixed-point numbers, so
    // those results are compared with a small tolerance.
    auto near = [](FixedVector2 a, FixedVector2 b) { return (a - b).Length() < FixedNum::FromRaw(16); };
    b.Frame.Set(stands, Pose3D{{}, looksRight});
    EXPECT_TRUE(near(TransformUtils::Forward(b.Frame, stands), right));
    // An empty direction means no turn: the current facing is returned.
    EXPECT_TRUE(near(TransformUtils::Rotation(b.Frame, stands, {}), right));
    EXPECT_EQ(b.Frame.Get<Pose3D>(stands).Rotation, looksRight); // unchanged
    EXPECT_EQ(TransformUtils::Rotation(b.Frame, stands, back), back);
    EXPECT_TRUE(near(TransformUtils::Forward(b.Frame, stands), back));

    b.Frame.Set(moves, Pose3D{{}, looksRight});
    const Movable& movable = *b.Frame.Add<Movable>(moves);
    EXPECT_TRUE(near(TransformUtils::Rotation(b.Frame, moves, {}), right));
    EXPECT_TRUE(near(movable.Forward, right));
    TransformUtils::Rotation(b.Frame, moves, back);
    // Exact here, unlike for the entity without Movable, whose facing is worked out from the
    // pose's quaternion.
    EXPECT_EQ(TransformUtils::Forward(b.Frame, moves), back);
    // The pose keeps its old rotation exactly when SignalRotate2 is off, so the pose and the
    // facing can differ for a moving entity.
    EXPECT_EQ(b.Frame.Get<Pose3D>(moves).Rotation == looksRight, !AvatarConfig::SignalRotate2());
}

TEST(CommonUtils, EntitiesAreRemovedOnce) {
    Battle b{&NoSystem};
    EntityHandle target = b.Frame.Create(), killer = b.Frame.Create();
    EXPECT_FALSE(CommonUtils::IsRemove(b.Frame, target));
    CommonContainer& common = *b.Frame.Add<CommonContainer>(target);
    // Only marks the entity, which still exists afterwards. The first call decides the killer,
    // here none.
    CommonUtils::Remove(b.Frame, target, {});
    CommonUtils::Remove(b.Frame, target, killer); // already marked: ignored
    EXPECT_TRUE(CommonUtils::IsRemove(b.Frame, target));
    EXPECT_FALSE(common.Killer);
    EXPECT_TRUE(b.Frame.Exists(target));
    b.Frame.Add<EffectContainer>(target);
    EXPECT_EQ(CommonUtils::EffectInstId(b.Frame, target), 1);
    EXPECT_EQ(CommonUtils::EffectInstId(b.Frame, target), 2);
}

TEST(GenerateEntityUtils, DelayedEntitiesAreQueuedOnThePoisonCircle) {
    Battle b{&NoSystem};
    auto later = [&](int32_t delay, int32_t flag) {
        GenerateEntityUtils::DelayCreateEntity(b.Frame, {3, 1}, delay, {1, 2, 3}, {1, 0}, flag, "Grenade", 0);
    };
    later(5, 1); // ignored: there is no poison circle yet
    EntityHandle entity = b.Frame.Create();
    b.Frame.Global()->PoisonCircleEntity = entity;
    PoisonCircle& circle = *b.Frame.Add<PoisonCircle>(entity);
    // The dictionary has to be allocated before anything can be queued in it.
    b.Frame.Allocate(circle.delayCreateDict);
    later(5, 1);
    later(6, 2);
    later(5, 3);
    EXPECT_THROW(GenerateEntityUtils::DelayCreateEntity(b.Frame, {}, 7, {}, {}, 0, "NoSuchThing", 0), common::Error);
    auto waiting = b.Frame.Resolve(circle.delayCreateDict);
    // The key is the tick when the entity is due, the current number plus the delay. Delays 5, 6
    // and 5 give two keys, and the first holds flags 1 and 3 in the order of the calls. The
    // unknown name threw without leaving a key for delay 7.
    EXPECT_EQ(waiting.Count(), 2);
    auto due = b.Frame.Resolve(waiting[b.Frame.Number() + 5].delayCreateList);
    ASSERT_EQ(due.Count(), 2);
    EXPECT_EQ(std::pair(due[0].Flag, due[1].Flag), std::pair(1, 3));

    // A copy taken before the entity is made. Creation seeds the entity's own generator with one
    // draw from the session's, which the copy repeats below.
    SessionRandom global = *b.Frame.RNG();
    GenerateEntityUtils::GenerateEntity(b.Frame, due[1]);
    // The circle's entity was the last one created, so the new one gets the next index.
    EntityHandle made = b.Frame.EntityAt(entity.Index + 1);
    EXPECT_EQ(b.Frame.Get<CreateContainer>(made).Initiator, (EntityHandle{3, 1}));
    EXPECT_EQ(TransformUtils::Position(b.Frame, made), (FixedVector3{1, 2, 3}));
    EXPECT_EQ(b.Frame.Get<QRandom>(made).RNG.State, QRandom::CreateTemp(global.Next(0, INT32_MAX)).RNG.State);
}

TEST(ComponentUtil, UsesTableValues) {
    Battle b{&NoSystem};
    EXPECT_EQ(ComponentUtil::CreateCombatFsm(CombatState::Fall, CombatState::Aim).LastState, CombatState::Aim);
    EXPECT_EQ(ComponentUtil::CreateSquad(3, 2).Index, 2);
    EXPECT_EQ(ComponentUtil::CreateKnapsack(4).TacMaxVal, 4);
    // Compared with the table itself, so the test holds when the table's values change.
    EXPECT_EQ(ComponentUtil::CreateAvatar(1).ViewHeight, AvatarConfig::GetAvatarData(1).ViewHeight);
    EXPECT_EQ(ComponentUtil::CreateDamageable(1).MaxHealth, DamageableConfig::GetData(1).Health);
    EXPECT_GT(ComponentUtil::CreateMovable(1).CurrMaxMoveSpeed, 0);
}

} // namespace
} // namespace sim::tests
