#include "sim/model/npc.h"

#include <gtest/gtest.h>

#include "sim/actors/npc_spawn_system.h"
#include "sim/actors/npc_thread_update_system.h"
#include "sim/model/common_container.h"
#include "sim/model/npc_spawn.h"
#include "sim/model/poison_circle.h"
#include "sim/setup/system_makers.h"
#include "sim/tables/npc_config.h"
#include "tests/sim/battle_fixture.h"

namespace sim {

namespace tests {
namespace {

using namespace NpcThreadUpdateSystem;

class NpcTest : public testing::Test {
  protected:
    Battle B{NpcThreadUpdateSystem::Create, NpcMainUpdateSystem::Create};
    EntityHandle Bear = Make(8);

    EntityHandle Make(int32_t id) {
        EntityHandle e = B.Frame.Create();
        B.Frame.Set(e, Pose3D{});
        Npc npc;
        npc.Id = id;
        npc.LiveFrame = INT32_MAX;
        B.Frame.Set(e, npc);
        B.Frame.Set(e, NpcElite{});
        B.Frame.Set(e, CommonContainer{});
        B.Frame.Set(e, EffectContainer{});
        return e;
    }
    const NpcElite& Elite() { return B.Frame.Get<NpcElite>(Bear); }
};

TEST_F(NpcTest, ThreatsAreRefreshedAndExpire) {
    NpcConfig::ThreatValidFrame = 3;
    EntityHandle a = B.Frame.Create(), b = B.Frame.Create(), c = B.Frame.Create(), d = B.Frame.Create();
    const auto& slots = Elite().ThreatInfo.ThreatArray;
    InsertThreat(B.Frame, Bear, a);
    B.Run();
    InsertThreat(B.Frame, Bear, b);
    B.Run(2); // a has expired
    EXPECT_EQ(Elite().ThreatInfo.Count, 1);
    InsertThreat(B.Frame, Bear, b);
    EXPECT_EQ(slots[1].Target, b);
    EXPECT_EQ(slots[1].Valid, 3);
    EXPECT_EQ(slots[0].Valid, 0);
    for (EntityHandle attacker : {a, c, d}) InsertThreat(B.Frame, Bear, attacker); // the list has no room for the last
    EXPECT_EQ(slots[0].Target, a);
    EXPECT_EQ(slots[2].Target, c);
}

TEST_F(NpcTest, SpellsFlyAndRepeatTheirEffect) {
    SpellParam param;
    param.EffectTimes = 3;
    param.TargetPos = {10, 0, 0};
    for (int i = 0; i < 9; ++i) CreateSpellObj(B.Frame, Bear, 8, 18, param);
    EXPECT_EQ(Elite().SpellInfo.Count, 8);
    B.Frame.Get<NpcElite>(Bear).SpellInfo.Count = 1;
    const SpellObj& obj = Elite().SpellInfo.SpellObjs[0];
    EXPECT_EQ(obj.Status, SpellStatus::Notice);
    B.Run(15); // NoticeFrame is 30, and counted down twice per tick
    EXPECT_EQ(obj.Status, SpellStatus::Notice);
    B.Run();
    EXPECT_EQ(obj.Status, SpellStatus::Running);
    B.Run(15);
    EXPECT_NEAR(double(obj.Position.X.Raw) / 65536, 2.5, 0.4); // a quarter of the way at half the time
    int effects = 0;
    for (int t = 0; t < 200 && Elite().SpellInfo.Count > 0; ++t) {
        const bool ran = obj.Status == SpellStatus::Running;
        B.Run();
        effects += ran && obj.Status == SpellStatus::Effect;
    }
    EXPECT_EQ(effects, 3);
    EXPECT_EQ(Elite().SpellInfo.Count, 0);
}

TEST_F(NpcTest, IsRemovedAfterItsLifetime) {
    EntityHandle mortal = Make(8);
    B.Frame.Get<Npc>(mortal).LiveFrame = 2;
    B.Run();
    EXPECT_EQ(GetNpcState(B.Frame, mortal, false), NpcState::Idle);
    B.Run();
    EXPECT_EQ(GetNpcState(B.Frame, mortal, false), NpcState::Remove);
    EXPECT_EQ(GetNpcState(B.Frame, Bear, false), NpcState::Idle);
    EXPECT_EQ(GetNpcState(B.Frame, {}, false), NpcState::Remove);

    ReloadNpcBullet(B.Frame, Bear);
    ConsumeNpcBullet(B.Frame, Bear, 1);
    EXPECT_EQ(GetNpcBulletCount(B.Frame, Bear), 2);
    ConsumeNpcBullet(B.Frame, Bear, 5);
    EXPECT_EQ(GetNpcBulletCount(B.Frame, Bear), 0);
}

class NpcSpawnTest : public testing::Test {
  protected:
    NpcSpawnTest() {
        _globals_& g = *B.Frame.Global();
        NpcSpawnSystem::InitNpcFrameData(B.Frame);
        g.GameStartTick = B.Frame.Number();
        g.PoisonCircleEntity = B.Frame.Create(); // contains all players
        B.Frame.Set(g.PoisonCircleEntity, Pose3D{});
        PoisonCircle circle;
        circle.CurrRadius = 100;
        B.Frame.Set(g.PoisonCircleEntity, circle);
    }
    Battle B{NpcSpawnSystem::Create};

    void Plan(int32_t record, int32_t tick) {
        GNpcSpawn spawn;
        spawn.Id = record;
        spawn.NpcId = 4;
        spawn.Live = 100;
        spawn.PathId = -1;
        spawn.Spawn = tick;
        spawn.Position = {1, 0, 1};
        B.Frame.Resolve(B.Frame.Global()->NpcSpawnList).Add(spawn);
    }
    int Planned() { return B.Frame.Resolve(B.Frame.Global()->NpcSpawnList).Count(); }
    int Npcs() { return B.Frame.CountOf<Npc>(); }
};

TEST_F(NpcSpawnTest, SpawnsAllThatAreDue) {
    for (int32_t tick : {2, 2, 4}) Plan(-1, tick);
    B.Run();
    EXPECT_EQ(Npcs(), 0);
    B.Run();
    EXPECT_EQ(Npcs(), 2);
    EXPECT_EQ(Planned(), 1);
    B.Run(2);
    EXPECT_EQ(Npcs(), 3);
    NpcSpawnSystem::RemoveAllNpc(B.Frame);
    EXPECT_EQ(Npcs(), 0);
}

TEST_F(NpcSpawnTest, EligiblePlayersGetOneEach) {
    struct {
        int32_t X, Weight;
        CombatState State;
        bool InBattle;
    } const players[] = {{0, 10000, CombatState::Idle, false}, {5, 10000, CombatState::Idle, false}, // near the first
                         {20, 0, CombatState::Idle, false},    {30, 10000, CombatState::Fall, false},
                         {40, 10000, CombatState::Idle, true}, {200, 10000, CombatState::Idle, false}, // in the poison
                         {60, 10000, CombatState::Idle, false}};
    for (const auto& p : players) {
        EntityHandle e = B.Character(-1, 1, {p.X, 0, 0});
        B.Frame.Get<Avatar>(e).SpawnNpcWeight = p.Weight;
        B.Frame.Get<CombatFsm>(e).State = p.State;
        B.Frame.Get<CombatFsm>(e).InBattle = p.InBattle;
    }
    for (int i = 0; i < 4; ++i) Plan(2, 1);
    B.Run();
    EXPECT_EQ(Npcs(), 2);
    EXPECT_EQ(Planned(), 0); // the remaining ones are discarded
}

// Game events that bots trigger reach their state graphs even if no NPC is due.
TEST_F(NpcSpawnTest, PassesOnBotsEventsInEveryTick) {
    EntityHandle bot = B.Frame.Create();
    AIBlackboardComponent board;
    board.GameEventKey = 1;
    B.Frame.Set(bot, board);
    B.Run();
    EXPECT_EQ(B.Frame.Get<AIBlackboardComponent>(bot).GameEventKey, 0);
}

} // namespace
} // namespace tests
} // namespace sim
