#include <gtest/gtest.h>

#include "lockstep/nav/navigation.h"
#include "sim/match/challenge_utils.h"
#include "sim/match/poison_circle_ex.h"
#include "sim/match/versus_util.h"
#include "sim/model/events.h"
#include "sim/model/kda.h"
#include "sim/model/poison_circle.h"
#include "sim/model/reward.h"
#include "sim/tables/poison_circle_config.h"
#include "sim/tables/reward_game_config.h"
#include "sim/tables/versus_game_config.h"
#include "tests/sim/box_map.h"
#include "tests/sim/match/match_fixture.h"

// Match phases, the poison circle and the rules of the game modes.
namespace sim::tests {
namespace {

// Ticks from the match-end command to the end of matching, from there to the BanInteracting phase, and from there to
// the start of the game.
std::vector<int32_t> PhaseTicks(Match& m) {
    m.Character(0, 1);
    m.Run(5);
    m.Send<CommandMatchEnd>(0);
    m.Run(100);
    const _globals_& g = *m.Frame.Global();
    return {g.MatchEndTick - 106, g.GameBanInteractTick - g.MatchEndTick, g.GameStartTick - g.GameBanInteractTick};
}

TEST(Match, PassesThroughItsPhases) {
    Match m;
    EXPECT_EQ(m.Frame.GameStatus(), GameStatus::Matching);
    EXPECT_EQ(PhaseTicks(m), (std::vector<int32_t>{1, 30, 31}));
    const int32_t start = m.Frame.Global()->GameStartTick;
    std::vector<int32_t> results;
    for (const EventOnUpdateResult* e : m.Raised<EventOnUpdateResult>()) results.push_back(e->Tick - start);
    EXPECT_EQ(results, (std::vector<int32_t>{0, 30}));

    Match hasty;
    BirthConfig::WaitTime1 = BirthConfig::BanInteractTime1 = 0;
    EXPECT_EQ(PhaseTicks(hasty), (std::vector<int32_t>{1, 0, 1}));
    Match training(GameModel::AITraining);
    EXPECT_EQ(PhaseTicks(training), (std::vector<int32_t>{1, 0, 0}));
}

TEST(Match, StartKeepsPositionsAndPlacedObjects) {
    Match m;
    const EntityHandle runner = m.Character(0, 1);
    Avatar& avatar = m.Frame.Get<Avatar>(runner);
    avatar.BirthId = 2;
    avatar.BirthIndex = 1;
    const EntityHandle trap = m.Frame.Create();
    m.Frame.Add<TacticalProp>(trap)->Initiator = runner;
    m.Frame.Get<Pose3D>(runner).Position = {3, 0, 3};
    m.Send<CommandMatchEnd>(0);
    m.Run(100);
    EXPECT_EQ(m.Frame.GameStatus(), GameStatus::Gaming);
    EXPECT_EQ(m.Frame.Get<Pose3D>(runner).Position.XZ(), FixedVector2(3, 3));
    EXPECT_TRUE(m.Frame.Exists(trap));
}

TEST(Match, WaitsForCharactersAndPlayerList) {
    Match m;
    _globals_& g = *m.Frame.Global();
    g.TimeStamp = -1;
    if (!g.LinkDict) m.Frame.Allocate(g.LinkDict);
    m.Frame.Resolve(g.LinkDict).Set(1, PlayerSlot(0)); // a player who has joined but has no character yet
    m.Send<CommandMatchEnd>(0);
    m.Run(2);
    EXPECT_EQ(m.Frame.GameStatus(), GameStatus::Matching);
    m.Character(0, 1);
    m.Send<CommandMatchEnd>(0).TimeStamp = 5;
    m.Run(2);
    EXPECT_EQ(m.Frame.GameStatus(), GameStatus::Matching) << "the player list hasn't arrived yet";
    g.TimeStamp = 5;
    m.Send<CommandMatchEnd>(0).TimeStamp = 5;
    m.Run(2);
    EXPECT_NE(m.Frame.GameStatus(), GameStatus::Matching);
}

TEST(Match, PlayerCountsAreSetOnce) {
    for (auto [maxCount, num, expectedMax, expectedNum] :
         {std::array{0, 5, 22, 3}, {30, 0, 22, 1}, {10, 2, 10, 2}, {9, -1, 9, 1}}) {
        Match m;
        m.Frame.InitData(maxCount, num);
        m.Frame.InitData(4, 1);
        EXPECT_EQ(m.Frame.MaxCount(), expectedMax);
        EXPECT_EQ(m.Frame.TeamPlayerNum(), expectedNum);
    }
}

TEST(Match, ResultsContainRanksAndSurvivalTimes) {
    Match m(GameModel::Versus);
    VersusGameConfig::GameDuration = 1000;
    const EntityHandle blue = m.Character(0, 2);
    KdaRecord& even = m.Frame.Get<KdaRecord>(blue);
    KdaRecord& odd = m.Frame.Get<KdaRecord>(m.Character(1, 1));
    m.StartGame();
    for (auto [a, b, rankA, rankB] : {std::array{7, 5, 1, 3}, {6, 6, 2, 2}, {0, 1, 3, 1}}) {
        even.CurrData.VersusScore = a;
        odd.CurrData.VersusScore = b;
        m.Frame.UpdateResultData();
        EXPECT_EQ(even.ResultData.Rank, rankA);
        EXPECT_EQ(odd.ResultData.PersonalRank, rankB);
    }
    even.CurrData.VersusScore = 9;
    m.Frame.Get<InputLink>(blue).IsLeave = true;
    m.Frame.UpdateResultData();
    EXPECT_EQ(even.ResultData.Rank, 3) << "a player who left has lost, even if their side leads";
    m.Frame.Get<InputLink>(blue).IsLeave = false;
    BirthConfig::GameModel1 = GameModel::Battle;
    even.CurrData.SurvivalTime = odd.CurrData.SurvivalTime = 0;
    even.DeadTic = m.Frame.Number() + 300;
    m.Frame.UpdateResultData();
    even.DeadTic += 10;
    m.Run();
    m.Raised<EventOnUpdateResult>();
    m.Frame.GameEnd();
    m.Frame.GameEnd();
    auto results = m.Raised<EventOnUpdateResult>();
    ASSERT_EQ(results.size(), 1u);
    EXPECT_TRUE(results[0]->IsEnd);
    EXPECT_EQ(even.ResultData.SurvivalTime, 300);
    EXPECT_EQ(odd.ResultData.SurvivalTime, 0); // the character never died

    m.Run();
    m.Frame.GameStart();
    EXPECT_EQ(m.Frame.GameStatus(), GameStatus::End);
    m.Frame.GameStart(true); // starts a new training episode
    EXPECT_EQ(m.Frame.GameStatus(), GameStatus::Gaming);
    EXPECT_EQ(m.Frame.Global()->GameStartTick, m.Frame.Number());
}

TEST(PoisonCircle, ShrinksStageByStage) {
    Match m;
    const PoisonCircle& circle = m.Frame.Get<PoisonCircle>(m.Circle());
    const Pose3D& pose = m.Frame.Get<Pose3D>(m.Circle());
    EXPECT_EQ(circle.CurrRadius, 200); // covers the whole map until the game starts
    m.StartGame();
    EXPECT_EQ(circle.CurrRadius, 20);
    const FixedVector3 end = circle.EndPosition;
    EXPECT_NE(end, FixedVector3::Zero());
    EXPECT_LE(Max(Abs(end.X), Abs(end.Z)), FixedNum::FromRaw(46347) * 10); // the next circle lies inside this one

    m.Run(299);
    EXPECT_EQ(circle.CurrRadius, 20);
    m.Run(30);
    EXPECT_TRUE(circle.InShrink);
    EXPECT_EQ(circle.CurrRadius, FixedNum(20) - FixedNum(10) / 60 * 30);
    m.Run(31); // one more tick, because the steps are rounded down
    EXPECT_FALSE(circle.InShrink);
    EXPECT_EQ(circle.CurrRadius, 10);
    EXPECT_EQ(pose.Position, end);
    m.Run();
    EXPECT_EQ(circle.CurrIndex, 1);
    EXPECT_EQ(circle.StartPosition, end);
    EXPECT_EQ(circle.EndPosition, end); // the last stage doesn't move
    m.Run(500);
    EXPECT_EQ(circle.CurrRadius, 5);
}

TEST(PoisonCircle, DoesntShrinkWithoutShrinkTime) {
    Match m;
    m.StartGame();
    auto& stage = const_cast<PoisonCircleData&>(*PoisonCircleConfig::GetPoisonCircleDataByIndex(0));
    const int32_t time = std::exchange(stage.ShrinkTime, 0);
    m.Run(500);
    EXPECT_EQ(m.Frame.Get<PoisonCircle>(m.Circle()).CurrRadius, 20);
    stage.ShrinkTime = time;
}

TEST(PoisonCircle, WaitingTimeCanBeChanged) {
    Match m;
    m.StartGame();
    PoisonCircle& circle = m.Frame.Get<PoisonCircle>(m.Circle());
    PoisonCircleSystem::SetWaiting(m.Frame, 10);
    m.Run(9);
    EXPECT_FALSE(circle.InShrink);
    m.Run();
    EXPECT_TRUE(circle.InShrink);

    m.Run(9);
    const FixedNum radius = circle.CurrRadius;
    PoisonCircleSystem::SetWaiting(m.Frame, 10, true); // pauses at the current radius
    PoisonCircleSystem::SetWaiting(m.Frame, 10, true);
    m.Run(19);
    EXPECT_FALSE(circle.InShrink);
    EXPECT_EQ(circle.CurrRadius, radius);
    m.Run();
    EXPECT_TRUE(circle.InShrink);
    EXPECT_EQ(circle.CurrRadius, radius - FixedNum(10) / 60);
}

TEST(PoisonCircle, HarmsCharactersOutside) {
    Match m;
    m.StartGame();
    PoisonCircleConfig::HarmInterval1 = 60;
    struct {
        FixedVector3 Position;
        CombatState State;
        int32_t MaxHealth, Taken;
    } cases[] = {
        {{20, 0, 0}, CombatState::Idle, 1000, 10},
        {{FixedNum::FromRaw(20 * 65536 - 1), 0, 0}, CombatState::Idle, 1000, 0},
        {{0, 21, 0}, CombatState::Idle, 1000, 10}, // the height is part of the distance
        {{30, 0, 0}, CombatState::Death, 1000, 0},
        {{30, 0, 0}, CombatState::Idle, 99, 0}, // the damage is below 1
    };
    std::vector<EntityHandle> entities;
    for (const auto& c : cases) {
        entities.push_back(m.Character(-1, 1, c.Position));
        m.Frame.Get<CombatFsm>(entities.back()).State = c.State;
        Damageable& d = m.Frame.Get<Damageable>(entities.back());
        d.Health = d.MaxHealth = c.MaxHealth;
        d.ReplyHealth = d.MaxReplyHealth = d.Armor = 0;
    }
    m.Run(119 - m.Frame.Number());
    for (size_t i = 0; i < entities.size(); ++i)
        EXPECT_EQ(m.Frame.Get<Damageable>(entities[i]).Health, cases[i].MaxHealth) << i;
    m.Run();
    for (size_t i = 0; i < entities.size(); ++i)
        EXPECT_EQ(m.Frame.Get<Damageable>(entities[i]).Health, cases[i].MaxHealth - cases[i].Taken) << i;
}

TEST(PoisonCircle, FindsSafePositions) {
    AssetRegistry assets;
    auto mesh = std::make_unique<NavigationMesh>();
    mesh->Build({{-20, -20}, {8, -20}, {8, 20}, {-20, 20}}, {{{0, 1, 2, 3}}});
    assets.Add(std::move(mesh), "Nav");
    SimMap map = BoxMap({});
    map.NavMeshes = {{"NavMesh", "Nav"}};
    map.Loaded(assets);
    Match m(GameModel::Battle, &map);
    EntityHandle bot = m.Character(-1, 1, {3, 0, 0});
    m.StartGame();
    PoisonCircle& circle = m.Frame.Get<PoisonCircle>(m.Circle());
    circle.EndPosition = {5, 0, 0};
    EXPECT_EQ(PoisonCircleEx::GetPoisonCircleDistance(m.Frame, bot), 17);
    EXPECT_FALSE(PoisonCircleEx::CheckPositionInSafeArea(m.Frame, {0, 0, 20}));
    EXPECT_TRUE(PoisonCircleEx::CheckInFinalSafeArea(m.Frame, bot));
    m.Frame.Get<Pose3D>(bot).Position = {-5, 0, 0};
    EXPECT_FALSE(PoisonCircleEx::CheckInFinalSafeArea(m.Frame, bot));

    auto correct = [&](FixedVector3 position, FixedVector3 center) {
        return PoisonCircleEx::CorrectPosByPoisonCircle(m.Frame, position, center);
    };
    EXPECT_EQ(correct({20, 0, 0}, {9, 0, 0}), (FixedVector3{20, 0, 0}));
    EXPECT_EQ(correct({21, 0, 0}, {9, 0, 0}), (FixedVector3{-3, 0, 0}));
    EXPECT_EQ(correct({0, 0, 30}, {0, 0, 26}), (FixedVector3{0, 0, 20}));

    EXPECT_EQ(PoisonCircleEx::GetPosInFinalSafeArea(m.Frame, bot), FixedVector3::Zero()); // the bot has no path finder
    m.Frame.Set(bot, Pathfinder::Create(m.Frame, bot, nullptr));
    for (int32_t i = 0; i < 20; ++i) {
        FixedVector3 point = PoisonCircleEx::GetPosInFinalSafeArea(m.Frame, bot);
        EXPECT_LE(Distance(point, circle.EndPosition), 10);
        EXPECT_TRUE(map.FindNavMesh("NavMesh")->Contains(point));
    }
}

TEST(RewardMode, ATieContinuesPastTheTimeLimit) {
    for (int32_t second : {5, 6}) {
        Match m(GameModel::Reward);
        RewardGameConfig::GameDuration = 20;
        m.StartGame();
        RewardInfo& info = m.Frame.Get<RewardInfo>(m.Circle());
        info.FirstScore = 6;
        info.SecondScore = second;
        m.Run(20);
        EXPECT_EQ(m.Frame.GameStatus(), GameStatus::Gaming);
        m.Run(3);
        auto lastKill = m.Raised<EventLastKill>();
        EXPECT_EQ(m.Frame.GameStatus(), second == 6 ? GameStatus::Gaming : GameStatus::End);
        ASSERT_EQ(lastKill.size(), second == 6 ? 1u : 0u);
        for (const EventLastKill* e : lastKill) EXPECT_EQ(e->score, 7);
    }
}

TEST(RewardMode, BountyThresholdsApplyOneAtATime) {
    Match m(GameModel::Reward);
    RewardGameConfig::InitConfig(m.Frame);
    EntityHandle best = m.Character(0, 1), good = m.Character(1, 2), other = m.Character(2, 3);
    m.Frame.Get<KdaRecord>(best).CurrData.RewardScore = 25;
    m.Frame.Get<KdaRecord>(good).CurrData.RewardScore = 10;
    m.Frame.Get<KdaRecord>(other).CurrData.RewardScore = 9;
    m.Frame.Get<RewardInfo>(m.Circle()).FirstScore = 25;
    auto targets = [&] {
        RewardSystem::CheckBounty(m.Frame);
        return m.Raised<EventInBounty>().size();
    };
    EXPECT_EQ(targets(), 2u);
    EXPECT_FALSE(m.Frame.Get<KdaRecord>(other).CurrData.IsBountyTarget);
    EXPECT_EQ(targets(), 1u);
    EXPECT_EQ(targets(), 0u);
}

struct VersusMatch : Match {
    VersusMatch() : Match(GameModel::Versus) {
        VersusGameConfig::FruitIDList = {1, 2, 3};
        VersusGameConfig::VersusPhases = {
            {600, {10, 20, 30}, 150, 0, 600}, {400, {1, 2, 3}, 0, 600, 1000}, {200, {5, 6, 7}, 50, 1000, 1200}};
        VersusGameConfig::GameDuration = 2000;
        VersusGameConfig::TargetScore = 50;
        for (int32_t fruit : {1, 2, 3}) Frame.Add<FruitGenerator>(Frame.Create())->FruitID = fruit;
    }
    std::vector<int32_t> Prices() {
        std::vector<int32_t> prices;
        for (auto [fruit, price] : Frame.Resolve(Frame.Get<VersusInfo>(Circle()).FruitsPrice)) prices.push_back(price);
        std::sort(prices.begin(), prices.end());
        return prices;
    }
    std::vector<int32_t> Ranked() {
        std::vector<int32_t> prices;
        for (const FruitGeneratorWeight& each : VersusUtil::FruitGenerators(Frame)) prices.push_back(each.Price);
        return prices;
    }
};

TEST(VersusMode, PhasesAssignFruitPrices) {
    VersusMatch m;
    EXPECT_TRUE(VersusSystem::IsInBan(m.Frame));
    EXPECT_FALSE(VersusUtil::GetFruitGenerator(m.Frame, {}, FruitPriceType::High));
    m.StartGame();
    const int32_t start = m.Frame.Number();
    struct {
        int32_t Elapsed;
        bool IsInBan;
        std::vector<int32_t> Prices, Ranked; // the ranking is only updated when a ban begins
    } cases[] = {
        {149, true, {10, 20, 30}, {30, 20, 10}}, {150, false, {10, 20, 30}, {30, 20, 10}},
        {600, false, {1, 2, 3}, {30, 20, 10}},   {1000, true, {5, 6, 7}, {7, 6, 5}},
        {1200, false, {5, 6, 7}, {7, 6, 5}},
    };
    for (const auto& c : cases) {
        m.Run(start + c.Elapsed - m.Frame.Number());
        EXPECT_EQ(VersusSystem::IsInBan(m.Frame), c.IsInBan) << c.Elapsed;
        EXPECT_EQ(m.Prices(), c.Prices) << c.Elapsed;
        EXPECT_EQ(m.Ranked(), c.Ranked) << c.Elapsed;
    }
    EntityHandle best = VersusUtil::GetFruitGenerator(m.Frame, {}, FruitPriceType::High);
    EXPECT_EQ(best, VersusUtil::FruitGenerators(m.Frame)[0].Generator);
    EXPECT_TRUE(VersusUtil::GetFruitGenerator(m.Frame, best, FruitPriceType::Random));
}

TEST(VersusMode, ASquadWinsAtTheTargetScore) {
    VersusMatch m;
    m.StartGame();
    int32_t scores[] = {30, 49, 19};
    for (int32_t i = 0; i < 3; ++i) m.Frame.Get<KdaRecord>(m.Character(i, i % 2 + 1)).CurrData.VersusScore = scores[i];
    VersusSystem::CheckScore(m.Frame);
    EXPECT_EQ(m.Frame.GameStatus(), GameStatus::Gaming);
    VersusSystem::Scores sides = VersusSystem::CalcScore(m.Frame);
    EXPECT_EQ(sides.Odd, 49);
    EXPECT_EQ(sides.Even, 49);

    for (auto [entity, record] : m.Frame.All<KdaRecord>()) record->CurrData.VersusScore += 1;
    BirthConfig::IsAITraining = true; // in training, TrainReset is raised instead
    VersusSystem::CheckScore(m.Frame);
    auto reset = m.Raised<EventTrainReset>();
    ASSERT_EQ(reset.size(), 1u);
    EXPECT_EQ(reset[0]->Code, 1);
    BirthConfig::IsAITraining = false;
    VersusSystem::CheckScore(m.Frame);
    EXPECT_EQ(m.Frame.GameStatus(), GameStatus::End);
}

TEST(ChallengeMode, OnlyChallengesHaveAState) {
    for (GameModel mode : {GameModel::Battle, GameModel::Challenge}) {
        Match m(mode);
        m.StartGame();
        EXPECT_EQ(m.Frame.ChallengeState(), mode == GameModel::Challenge ? 1 : 0);
        ChallengeUtils::ChangeState(m.Frame, 3);
        EXPECT_EQ(m.Frame.ChallengeState(), mode == GameModel::Challenge ? 3 : 0);
    }
}

} // namespace
} // namespace sim::tests
