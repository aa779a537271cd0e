#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/kda.h"
#include "sim/model/poison_circle.h"
#include "tests/battle/beginner.h"
#include "tests/long_runs.h"

// How whole battles go: who lives how long, and whether somebody new can win. Measured in bounds wide enough for a few
// battles; tests/fights plays many and prints the figures.
namespace tests {
namespace {

using namespace sim;

struct Figures {
    std::vector<double> Seconds, Lives, AtFirstMove, Places; // Places: of the first player
    int Wins = 0, Deaths = 0, ByFriends = 0;
};
double Middle(std::vector<double> values) {
    std::ranges::sort(values);
    return values.empty() ? 0 : values[values.size() / 2];
}

void Play(tools::LocalBattle& battle, Figures& sum) {
    Frame& frame = battle.Frame();
    while (frame.GameStatus() != GameStatus::Gaming) battle.Tick();
    const int start = frame.Number();
    const EntityHandle first = battle.AvatarOf(0);
    std::map<int32_t, int> since; // when they came to life, by entity
    double place = 1;
    bool hasMoved = false;
    while (!battle.IsOver()) {
        battle.Tick();
        int up = 0, all = 0;
        for (auto [entity, avatar] : frame.All<Avatar>()) {
            const bool isDead = frame.Get<CombatFsm>(entity).State == CombatState::Death;
            ++all, up += !isDead;
            if (!isDead) {
                since.try_emplace(entity.Index, frame.Number());
            } else if (auto life = since.extract(entity.Index)) {
                const EntityHandle killer = frame.Get<KdaRecord>(entity).Killer;
                sum.Lives.push_back((frame.Number() - life.mapped()) / 30.0);
                ++sum.Deaths;
                sum.ByFriends += killer != entity && frame.Has<Avatar>(killer) &&
                                 SquadUtils::Flag(frame, killer) == SquadUtils::Flag(frame, entity);
                if (entity == first) place = 0;
            }
        }
        if (place == 0) place = up + 1;
        const PoisonCircle* circle = frame.TryGet<PoisonCircle>(frame.Global()->PoisonCircleEntity);
        if (!hasMoved && circle && circle->InShrink) hasMoved = true, sum.AtFirstMove.push_back(double(up) / all);
    }
    sum.Seconds.push_back((frame.Number() - start) / 30.0);
    sum.Places.push_back(place);
    sum.Wins += place == 1;
}

Figures Many(int count, const char* mode, int players, int team, int level, bool isBeginner = false) {
    Figures sum;
    tools::BattleOptions options;
    options.Mode = mode;
    options.Players = players;
    options.Team = team;
    options.Levels = {level};
    options.ShuffleHeroes = true;
    options.People = isBeginner;
    options.MinParallelMicros = 1'000'000;
    for (options.Seed = 1; options.Seed <= count; ++options.Seed) {
        tools::LocalBattle battle(options);
        std::optional<Beginner> beginner;
        if (isBeginner) beginner.emplace(battle, uint32_t(options.Seed));
        Play(battle, sum);
    }
    std::printf("%-8s %2d by %d, level %2d: lasts %3.0f s, a life %3.0f s", mode, players, team, level,
                Middle(sum.Seconds), Middle(sum.Lives));
    if (!sum.AtFirstMove.empty()) std::printf(", %3.0f%% alive when the circle moves", 100 * Middle(sum.AtFirstMove));
    if (isBeginner) std::printf("; a beginner wins %d of %d, his place is %.0f", sum.Wins, count, Middle(sum.Places));
    std::printf("\n");
    return sum;
}

const int Count = Setting("FIGHTS", 3);

TEST(Fights, LeaveMostInTheBattleUntilTheCircleMoves) {
    for (const int team : {1, 3})
        for (const int level : {1, 5, 10}) {
            const Figures sum = Many(Count, "battle", 21, team, level);
            SCOPED_TRACE(level);
            EXPECT_GT(Middle(sum.AtFirstMove), 0.4);
            EXPECT_GT(Middle(sum.Seconds), 100);
            EXPECT_LT(Middle(sum.Seconds), 270);
        }
}

TEST(Fights, LeaveTimeToLiveWhereOneComesBack) {
    for (const int level : {1, 5, 10}) {
        const Figures bounty = Many(Count, "reward", 12, 1, level);
        EXPECT_GT(Middle(bounty.Lives), 18) << level;
        const Figures fruit = Many(Count, "versus", 10, 5, level);
        EXPECT_GT(Middle(fruit.Lives), 12) << level;
        EXPECT_GT(Middle(fruit.Seconds), 90) << level;
        EXPECT_EQ(fruit.ByFriends, 0) << level;
    }
}

// His first five battles are against level 1.
TEST(Fights, SomebodyNewWinsOneOfHisFirstBattles) {
    const int count = Count * 4;
    const Figures sum = Many(count, "battle", 21, 1, 1, true);
    EXPECT_GE(sum.Wins * 7, count);
    EXPECT_LT(Middle(sum.Places), 11);
}

} // namespace
} // namespace tests
