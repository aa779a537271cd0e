#include <gtest/gtest.h>

#include <atomic>
#include <random>

#include "server/prizes/bot_strength.h"
#include "tests/battle/duels.h"
#include "tests/battle/whole_battles.h"
#include "tests/long_runs.h"

// Balance of whole battles: how long players live, and whether beginners can win. The tolerances fit a few battles;
// tests/fights plays many, and prints the results next to their targets.
namespace tests {
namespace {

const int Count = Setting("FIGHTS", 3);
const std::vector<int> Levels = Count < 10 ? std::vector{1, 5, 10} : std::vector{1, 2, 3, 4, 5, 6, 8, 10};

Figures Tell(const char* name, const Kind& kind) {
    const Figures sum = PlayMany(Count, kind);
    std::printf("%-20s level %2d | lasts %3.0f s | a life %3.0f s", name, kind.Levels[0], Middle(sum.Seconds),
                Middle(sum.Lives));
    if (!sum.AfterFirstMove.empty())
        std::printf(" | alive when the circle moves %2.0f%%, has moved %2.0f%%", 100 * Middle(sum.AtFirstMove),
                    100 * Middle(sum.AfterFirstMove));
    std::printf("\n");
    return sum;
}

TEST(Fights, MostPlayersLiveUntilTheCircleMoves) {
    std::printf("Target from level 5 on        | 150 to 240 s |           | 50%%, 25%%\n");
    for (const int team : {1, 3})
        for (const int level : Levels) {
            const Figures sum = Tell(team == 1 ? "alone" : "in threes", {.Team = team, .Levels = {level}});
            SCOPED_TRACE(level);
            EXPECT_GT(Middle(sum.AtFirstMove), 0.4);
            EXPECT_GT(Middle(sum.Seconds), 100);
            EXPECT_LT(Middle(sum.Seconds), 270);
        }
}

TEST(Fights, LivesLastLongEnoughWithRespawning) {
    for (const int level : Levels) {
        const Figures bounty = Tell("for a bounty", {.Mode = "reward", .Players = 12, .Levels = {level}});
        EXPECT_GT(Middle(bounty.Lives), 18) << level;
        const Figures fruit = Tell("for fruit", {.Mode = "versus", .Players = 10, .Team = 5, .Levels = {level}});
        EXPECT_GT(Middle(fruit.Lives), 12) << level;
        EXPECT_GT(Middle(fruit.Seconds), 90) << level;
        EXPECT_EQ(fruit.ByFriends, 0) << level;
    }
}

// Duels of simulated people with the same gun.
TEST(Fights, HumansFightForSecondsWithEveryGun) {
    std::printf("A fight between people should take 3 to 6 s with every gun, from the first hit on\n");
    for (const int32_t gun :
         {12001, 12002, 12003, 13001, 13002, 13003, 14001, 14002, 14003, 15001, 15002, 15003, 16001, 16002}) {
        // With the long rifle, one more shot takes over a second, so that a few duels would only show chance.
        const bool isSlow = gun == 16001;
        const int count = std::max(Count * 20, isSlow ? 600 : 0);
        const auto seconds = [gun, count](double error) {
            return Duels({.First = Duels::Options::People,
                          .Skill = {.Reaction = 6, .Error = error, .Leads = true},
                          .Weapons = {gun, gun}})
                .Many(count)
                .Median;
        };
        const double usual = seconds(6), good = seconds(2.5);
        std::printf("%d | %.1f s | good aim %.1f s\n", gun, usual, good);
        EXPECT_GE(usual, 2.7) << gun;
        EXPECT_LT(usual, isSlow ? 9 : 7.5) << gun;
    }
}

// A beginner's first battles are against bots of level 1.
TEST(Fights, BeginnersWinOneOfTheirFirstBattles) {
    std::printf("A beginner should win 20%% and be among the first five in most battles against level 1\n");
    for (const int level : Levels) {
        if (level > 5) break;
        constexpr int Enough = 60; // fewer would fail by chance now and then
        const int count = level == 1 ? std::max(Enough, Count * 4) : Count;
        const Figures sum = PlayMany(count, {.Levels = {level}, .HasBeginner = true});
        std::printf(
            "a beginner          level %2d | wins %2.0f%% | among the first five %2.0f%% | median place %2.0f.\n",
            level, 100 * sum.AmongTheFirst(1), 100 * sum.AmongTheFirst(5), Middle(sum.Places));
        if (level > 1) continue;
        EXPECT_GE(sum.AmongTheFirst(1), 1 / 7.0);
        EXPECT_LT(Middle(sum.Places), 11);
    }
}

// Ten fights for each beginner, with bots as the server chooses them. The simulated beginner only fights, and gathers
// no fruit.
TEST(Fights, BeginnersWinHalfOfTheirFruitFights) {
    using namespace server;
    constexpr int Evening = 10;
    const int count = std::max(6, Count); // fewer would only show chance
    std::printf("A beginner should win half of the fruit fights, and most of the first three\n");
    std::atomic<int> first = 0;
    const Figures sum = Sum(count, [&](int seed) {
        Account account;
        std::minstd_rand random{uint32_t(seed)};
        Figures evening;
        for (int fight = 0; fight < Evening; ++fight) {
            const int32_t others = BotStrength::ForPlayers({}, true), own = BotStrength::ForPlayers({&account}, true);
            auto level = [&](int32_t strength) { return BotStrength::Level(strength, int32_t(random() / 7 % 100)); };
            const std::vector<int> levels = {level(BotStrength::ForSide(own, others)),
                                             level(BotStrength::ForSide(others, own))};
            const Figures one =
                PlayOne(seed * Evening + fight,
                        {.Mode = "versus", .Players = 10, .Team = 5, .Levels = levels, .HasBeginner = true});
            BotStrength::Adjust(account, own, true, one.Wins > 0 ? 3 : 0);
            if (fight < 3) first += one.Wins;
            evening.Add(one);
        }
        return evening;
    });
    const double wins = double(sum.Wins) / (count * Evening), firstWins = first / (count * 3.0);
    std::printf("for fruit            wins %2.0f%%, of the first three %2.0f%% | median points %.0f : %.0f\n",
                100 * wins, 100 * firstWins, Middle(sum.OwnPoints), Middle(sum.OthersPoints));
    EXPECT_GE(firstWins, 0.5);
    EXPECT_GT(wins, 0.35);
    EXPECT_LT(wins, 0.8);
}

} // namespace
} // namespace tests
