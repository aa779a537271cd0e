#include "tests/battle/duels.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "sim/model/avatar.h"
#include "sim/model/events.h"
#include "sim/model/movable.h"
#include "sim/tables/avatar_config.h"

// Balance of the game's content: results of duels, with tolerances that leave room for new weapons and heroes.
namespace tests {
namespace {

using namespace sim;
using Options = Duels::Options;

constexpr int Battles = 120;

TEST(Duels, EqualBotsFightForSeconds) {
    for (int32_t weapon : {12001, 13001, 14001, 15001}) {
        const Duels::Sum sum = Duels({.Levels = {6}, .Weapons = {weapon, weapon}}).Many(Battles);
        EXPECT_GT(sum.Median, 2.5) << weapon;
        EXPECT_LT(sum.Median, 9) << weapon; // hurt bots retreat and heal
        EXPECT_NEAR(sum.Won, 0.5, 0.18) << weapon;
    }
}

TEST(Duels, AreWonByStrongerBots) {
    EXPECT_GT(Duels({.Levels = {10, 1}}).Many(Battles).Won, 0.9);
    EXPECT_GT(Duels({.Levels = {7, 4}}).Many(Battles).Won, 0.6);
}

TEST(Duels, ABeginnerBeatsWeakBotsAndSeldomStrongOnes) {
    EXPECT_GT(Duels({.Levels = {1}, .First = Options::Person}).Many(Battles).Won, 0.9);
    EXPECT_NEAR(Duels({.Levels = {4}, .First = Options::Person}).Many(Battles).Won, 0.6, 0.2);
    EXPECT_NEAR(Duels({.Levels = {10}, .First = Options::Person}).Many(Battles).Won, 0.08, 0.08);
}

// A player who aims well wins about as often with every hero: the best one at most 1.3 times as often as the worst.
// tests/heroes measures this for bots.
TEST(Duels, HeroesAreBalancedForSkilledPlayers) {
    lockstep::AssetRegistry assets;
    const std::vector<AvatarData>& all = assets.Find<AvatarConfig>("DB/Combat/Invariant/AvatarConfig")->Avatars;
    std::multimap<double, int> heroes; // by the fraction of duels won against all heroes
    for (const AvatarData& hero : all) {
        double won = 0;
        for (const AvatarData& foe : all)
            won += Duels({.Levels = {7},
                          .First = Options::Person,
                          .Skill = {.Reaction = 2, .Error = 1.5, .UsesAbility = true},
                          .Heroes = {hero.Id, foe.Id}})
                       .Many(Battles)
                       .Won;
        heroes.emplace(won / double(all.size()), hero.Id);
    }
    const auto& [lowest, worst] = *heroes.begin();
    const auto& [highest, best] = *heroes.rbegin();
    EXPECT_LT(highest, 1.3 * lowest) << best << " wins " << highest << ", " << worst << " " << lowest;
}

// A bot attacks an enemy in sight from the first second of the fight, even slightly beyond its gun's range, and doesn't
// walk away.
TEST(Duels, BotsAttackEnemiesInSight) {
    Duels duels({.Levels = {5}, .First = Options::Target, .Nearest = 10, .Farthest = 12, .Begin = 0});
    int late = 0; // duels in which the bot lost sight of the enemy first
    for (uint32_t seed = 1; seed <= 40; ++seed) {
        const Duels::Result result = duels.Fight(seed);
        EXPECT_EQ(result.Winner, 1) << seed;
        EXPECT_LT(result.Seconds, 20) << seed;
        late += result.First >= 8;
    }
    EXPECT_LE(late, 2);
}

// Median time in seconds until a player first harms another one or is harmed by them.
double FirstMeeting(const std::string& map, int team, int players) {
    std::vector<double> seconds;
    for (int seed = 1; seed <= 3; ++seed) {
        tools::BattleOptions options;
        options.Map = map;
        options.Team = team;
        options.Players = players;
        options.Seed = seed;
        tools::LocalBattle battle(options);
        while (battle.Status() != "Gaming") battle.Tick();
        std::vector<EntityHandle> unmet;
        for (int i = 0; i < players; ++i) unmet.push_back(battle.AvatarOf(i));
        const size_t all = seconds.size() + unmet.size();
        for (int tick = 0; tick < 1800; ++tick) {
            battle.Tick([&](SimEventBase& event) {
                if (event.Id != EventCauseHarm::ID) return;
                const auto& harm = static_cast<const EventCauseHarm&>(event);
                const EntityHandle both[] = {harm.Entity, harm.HarmInfo.SourceEntity};
                if (!battle.Frame().Has<Avatar>(both[0]) || !battle.Frame().Has<Avatar>(both[1])) return;
                for (EntityHandle each : both)
                    if (std::erase(unmet, each)) seconds.push_back(tick / 30.0);
            });
        }
        seconds.resize(all, 60);
    }
    std::ranges::sort(seconds);
    return seconds[seconds.size() / 2];
}

TEST(Duels, EnemiesMeetSomeSecondsAfterTheStart) {
    const struct {
        const char* Map;
        int Team, Players, MaxSeconds;
    } modes[] = {{"Harbour", 1, 21, 45}, {"Harbour", 3, 21, 50}, {"Quarry", 1, 12, 20}, {"Orchard", 5, 10, 20}};
    for (const auto& mode : modes) {
        const double seconds = FirstMeeting(mode.Map, mode.Team, mode.Players);
        EXPECT_GT(seconds, 7) << mode.Map << " " << mode.Team;
        EXPECT_LT(seconds, mode.MaxSeconds) << mode.Map << " " << mode.Team;
    }
}

TEST(Duels, ExhaustedPlayersWalkForSeconds) {
    tools::BattleOptions options;
    options.Seed = 3;
    tools::LocalBattle battle(options);
    std::vector<int> exhausted(options.Players, -1000);
    int count = 0;
    for (int tick = 0; tick < 2400; ++tick) {
        battle.Tick();
        for (int i = 0; i < options.Players; ++i) {
            const auto* avatar = battle.Frame().TryGet<Avatar>(battle.AvatarOf(i));
            const auto* movable = battle.Frame().TryGet<Movable>(battle.AvatarOf(i));
            if (!avatar || !movable) continue;
            if (movable->InRunning) {
                EXPECT_GT(tick - exhausted[i], 60) << i;
            } else if (avatar->Vigor == 0) {
                exhausted[i] = tick;
                ++count;
            }
        }
    }
    EXPECT_GT(count, 0);
}

} // namespace
} // namespace tests
