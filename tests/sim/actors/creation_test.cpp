#include <gtest/gtest.h>

#include "sim/actors/avatar_utils.h"
#include "sim/model/ability.h"
#include "sim/model/ai_agent.h"
#include "sim/model/avatar.h"
#include "sim/model/create_container.h"
#include "sim/model/damageable.h"
#include "sim/model/falling.h"
#include "sim/model/knapsack.h"
#include "sim/model/movable.h"
#include "sim/model/npc.h"
#include "sim/model/obstacle.h"
#include "sim/model/patrol.h"
#include "sim/model/state_dev.h"
#include "sim/model/weapon.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/npc_config.h"
#include "tests/sim/tables/tables_frame.h"

namespace sim::tests {
namespace {

TEST(TablesCreation, Npcs) {
    TableFrame t;
    t.Frame.Allocate(t.Frame.Global()->NpcEliteList);
    auto create = [&](int32_t id, int32_t flag, FixedVector3 pos, int32_t path, int32_t index) {
        return NpcConfig::CreateNpc(t.Frame, 7, id, 900, flag, &pos, {}, path, index);
    };
    EXPECT_FALSE(create(-1, 0, {1, 0, 1}, -1, -1));
    EntityHandle wolf = create(4, 0, {1, 0, 1}, 0, 2);
    EXPECT_EQ(t.Frame.Get<Npc>(wolf).SpawnId, 7);
    EXPECT_EQ(t.Frame.Get<Npc>(wolf).NpcInfo.BulletCount, 5);
    EXPECT_EQ(t.Frame.Get<Pose3D>(wolf).Position, (FixedVector3{1, 0, 1}));
    EXPECT_EQ(t.Frame.Get<Damageable>(wolf).MaxHealth, 300);
    EXPECT_EQ(t.Frame.Get<Movable>(wolf).CurrMaxMoveSpeed, FixedNum(3));
    EXPECT_EQ(t.Frame.Get<Obstacle>(wolf).Val, NpcConfig::SquadFlag);
    EXPECT_EQ(t.Frame.Get<Patrol>(wolf).Index, 2);
    EXPECT_EQ(t.Frame.Get<Falling>(wolf).FallingId, 3001);
    EXPECT_EQ(t.Frame.Get<AIAgent>(wolf).AIInfo.Response, 10);
    EXPECT_EQ(NpcConfig::GetNpcWorldLaunchPoint(t.Frame, wolf, {1, 0, 0}), (FixedVector3{2, 1, 1}));
    EXPECT_EQ(NpcConfig::GetMoveSpeed(t.Frame, wolf), FixedNum(3));
    EXPECT_EQ(NpcConfig::GetMoveSpeed(t.Frame, t.Frame.Create()), FixedNum(0));

    EntityHandle bear = create(8, 2, {5, 0, 5}, 0, -1);
    EXPECT_TRUE(t.Frame.Has<NpcElite>(bear));
    EXPECT_EQ(t.Frame.Get<Obstacle>(bear).Val, 2);
    int32_t index = t.Frame.Get<Patrol>(bear).Index; // random
    EXPECT_TRUE(index >= 0 && index < 3);
    EXPECT_EQ(t.Frame.Resolve(t.Frame.Global()->NpcEliteList).Count(), 1);
}

TEST(TablesCreation, Avatars) {
    TableFrame t;
    EntityHandle entity = AvatarUtils::GenerateAvatarEntity(t.Frame, BotType::None);
    t.Frame.Get<AbilityContainer>(entity).Id = 1;
    SessionRandom copy = t.Frame.Rng();
    int32_t icon = copy.Next(0, 3), frame = copy.Next(0, 2);
    AvatarConfig::CreateAvatarInst(t.Frame, entity, AvatarConfig::GetAvatarData(1), 42, 0, 0, 0, 0, {}, {});
    const Avatar& avatar = t.Frame.Get<Avatar>(entity);
    EXPECT_EQ(avatar.UserId, 42);
    EXPECT_EQ(avatar.Level, 1);
    EXPECT_EQ(avatar.HeadIcon, icon);
    EXPECT_EQ(avatar.HeadFrame, frame);
    EXPECT_EQ(avatar.FallHealth, 100);
    EXPECT_EQ(t.Frame.Get<Damageable>(entity).Health, 1100); // including 100 from level 1
    const WeaponContainer& weapons = t.Frame.Get<WeaponContainer>(entity);
    EXPECT_EQ(weapons.Default.WeaponId, 1011);
    EXPECT_EQ(weapons.First.WeaponId, 1021);
    EXPECT_EQ(weapons.Second.WeaponId, 0); // weapons among the props are ignored
    EXPECT_EQ(t.Frame.Get<Knapsack>(entity).BulletBagVal, 50);
    EXPECT_EQ(t.Frame.Get<Knapsack>(entity).TacId, 2001);
}

TEST(TablesCreation, AvatarSetupEndsAtAMissingComponent) {
    TableFrame t;
    EntityHandle entity = t.Frame.Create();
    t.Frame.Add<Avatar>(entity);
    t.Frame.Add<Damageable>(entity);
    AvatarConfig::CreateAvatarInst(t.Frame, entity, AvatarConfig::GetAvatarData(1), 1, 3, 0, 0, 0, {}, {});
    EXPECT_EQ(t.Frame.Get<Damageable>(entity).MaxHealth, 1200);
    EXPECT_EQ(t.Frame.Get<Damageable>(entity).Health, 0);
}

} // namespace
} // namespace sim::tests
