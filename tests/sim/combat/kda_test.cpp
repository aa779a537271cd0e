#include "sim/model/kda.h"

#include <gtest/gtest.h>

#include "sim/combat/kda_record_system.h"
#include "sim/model/input_link.h"
#include "sim/model/reward.h"
#include "sim/model/weapon.h"
#include "sim/tables/reward_game_config.h"
#include "tests/sim/battle_tables.h"

namespace sim::tests {
namespace {

using namespace KdaRecordSystem;

struct KdaBattle : Battle {
    EntityHandle A, B;
    KdaBattle() : Battle({KdaRecordSystem::Create}), A(Character(0, 1)), B(Character(1, 2)) {}
    KdaRecord& Of(EntityHandle e) { return Frame.Get<KdaRecord>(e); }
    KdaRecordData& DataOf(EntityHandle e) { return Of(e).CurrData; }
};

TEST(KdaRecord, StoresTheCauseOfDeath) {
    KdaBattle b;
    EntityHandle poison = b.Frame.Create(), npc = b.Frame.Create(), bot = b.Character(-1, 3);
    b.Frame.Add<PoisonCircle>(poison);
    b.Frame.Add<Npc>(npc);
    b.Frame.Get<AIAgent>(bot).AIType = AvatarAIType::GOAP;
    b.Frame.Get<Avatar>(bot).AvatarId = 1003;
    const struct {
        EntityHandle Killer;
        int32_t Type;
    } cases[] = {{poison, 1}, {npc, 2}, {b.A, 1}, {bot, -1003}, {b.Frame.Create(), 0}};
    for (const auto& c : cases) {
        UpdateKill(b.Frame, b.B, c.Killer);
        EXPECT_EQ(b.Of(b.B).DeathType, c.Type);
    }
    b.Frame.Get<InputLink>(b.B).IsLeave = true;
    UpdateKill(b.Frame, b.B, poison);
    EXPECT_EQ(b.Of(b.B).DeathType, -1);
}

TEST(KdaRecord, CountsHarmAndKillsBySource) {
    KdaBattle b;
    WeaponInst& weapon = b.Frame.Get<WeaponContainer>(b.A).Default;
    weapon.WeaponId = 1013;
    weapon.BaseWeaponId = 1011;
    HarmInfo harm;
    harm.Val = 7;
    harm.SourceEntity = b.A;
    for (HarmSource source : {HarmSource::Weapon, HarmSource::Ability, HarmSource::TacticalProp, HarmSource::Buff}) {
        harm.Source = source;
        harm.WeaponHarmType = WeaponHarmType::ShotGun;
        AddHarmInfo(b.Frame, b.A, b.B, harm, 0, 0, false);
        SetKiller(b.Frame, b.B, harm);
        UpdateKill(b.Frame, b.B, b.A);
    }
    const KdaRecordData& data = b.DataOf(b.A);
    EXPECT_EQ((std::array{data.TotalHarmVal, data.Weapon3HarmVal, data.AbilityHarmVal, data.TacHarmVal}),
              (std::array{28, 7, 7, 7}));
    EXPECT_EQ((std::array{data.KillNum, data.Weapon3KillVal, data.AbilityKillNum, data.TacKillNum}),
              (std::array{4, 1, 1, 1}));
    EXPECT_EQ(b.DataOf(b.B).BearVal, 28);
    EXPECT_EQ(b.Frame.Resolve(b.Of(b.A).WeaponHarmMap)[1011], 7);
    EXPECT_EQ(b.Frame.Resolve(b.Of(b.A).WeaponKillMap)[1013], 1);
    ResetKiller(b.Frame, b.B);
    EXPECT_FALSE(b.Of(b.B).Killer);
}

TEST(KdaRecord, EachNewHarmReplacesAnExpiredOne) {
    KdaBattle b;
    HarmInfo harm;
    harm.SourceEntity = b.A;
    auto add = [&] {
        AddHarmInfo(b.Frame, b.A, b.B, harm, 0, 0, true);
        return b.Frame.Resolve(b.Of(b.B).HarmList).Count();
    };
    for (int count = 1; count <= 12; ++count) EXPECT_EQ(add(), count); // damage of the current tick is never removed
    ++b.Frame.Core().Number;
    EXPECT_EQ(add(), 12);
}

TEST(KdaRecord, RanksSurvivors) {
    KdaBattle b;
    EntityHandle mate = b.Character(2, 2), dead = b.Character(3, 2);
    b.Of(dead).DeadTic = 50;
    UpdateTeamRank(b.Frame, dead, 9, false);
    GameEnd(b.Frame);
    EXPECT_EQ(b.DataOf(b.A).PersonalRank, 1);
    EXPECT_EQ(b.DataOf(b.A).Rank, 0); // only the squad of the last survivor gets a rank
    for (EntityHandle e : {b.B, mate, dead}) EXPECT_EQ(b.DataOf(e).Rank, 1);
    EXPECT_EQ(b.DataOf(dead).PersonalRank, 9);
    EXPECT_EQ(b.Of(b.B).DeadTic, 100);
    EXPECT_EQ(b.Of(dead).DeadTic, 50);
    UpdateTeamRank(b.Frame, mate, 4, true);
    EXPECT_EQ(b.DataOf(b.B).Rank, 4);
}

TEST(KdaRecord, PlayersBehindGetMorePoints) {
    KdaBattle b;
    RewardGameConfig::RewardGameScore = {{0, 1}, {100, 3}, {200, 5}};
    RewardGameConfig::BountyScoreCfg = 4;
    EntityHandle host = b.Frame.Global()->PoisonCircleEntity = b.Frame.Create();
    b.Frame.Add<RewardInfo>(host)->FirstScore = 250;
    const struct {
        int32_t Score;
        bool IsBounty;
        int32_t Gain;
    } cases[] = {{40, false, 5}, {151, false, 1}, {150, true, 4}, {0, true, 5}, {300, false, 1}};
    for (const auto& c : cases) {
        b.DataOf(b.A).RewardScore = c.Score;
        b.DataOf(b.B).IsBountyTarget = c.IsBounty;
        UpdateRewardScore(b.Frame, b.B, b.A);
        EXPECT_EQ(b.DataOf(b.A).RewardScore, c.Score + c.Gain);
        EXPECT_FALSE(b.DataOf(b.B).IsBountyTarget);
    }

    // By score, then by who reached it first; players who left come last.
    EntityHandle c = b.Character(2, 3), gone = b.Character(3, 4);
    b.DataOf(b.A).RewardScore = b.DataOf(c).RewardScore = 5;
    b.DataOf(b.B).RewardScore = 7;
    b.DataOf(gone).RewardScore = 99;
    b.Of(b.A).lastKillTick = 20;
    b.Of(c).lastKillTick = 10;
    b.Frame.Get<InputLink>(gone).IsLeave = true;
    UpdateRewardRank(b.Frame);
    int32_t rank = 0;
    for (EntityHandle e : {b.B, c, b.A, gone}) EXPECT_EQ(b.DataOf(e).RewardRank, rank++);
    EXPECT_EQ(b.Frame.Get<RewardInfo>(host).FirstScore, 7);
    EXPECT_EQ(b.Frame.Get<RewardInfo>(host).SecondScore, 5);
    EXPECT_EQ(b.Frame.GameStatus(), GameStatus::Gaming);
    b.Frame.Get<InputLink>(b.B).IsLeave = b.Frame.Get<InputLink>(c).IsLeave = true;
    UpdateRewardRank(b.Frame);
    EXPECT_EQ(b.Frame.GameStatus(), GameStatus::End);
}

} // namespace
} // namespace sim::tests
