#include <gtest/gtest.h>

#include <random>

#include "common/log.h"
#include "tests/long_runs.h"
#include "tools/battle/local_battle.h"

// Battles of all modes in a row. tests/many_battles plays hundreds of them.
namespace tests {
namespace {

tools::BattleOptions RandomOptions(std::mt19937& random, const std::string& mode) {
    tools::BattleOptions options;
    options.Mode = mode;
    options.Players = 2 + int(random() % 21);
    options.Team = 1 + int(random() % 3);
    if (mode == "reward") options.Players = std::max(options.Players, options.Team + 1);
    options.Levels = {1 + int(random() % 10), 1 + int(random() % 10)};
    options.Seed = int32_t(random());
    options.Threads = random() % 4 == 0 ? 4 : 1;
    return options;
}

TEST(ManyBattles, AllEndWithoutMemoryLeaks) {
    const int count = Setting("BATTLES", 8);
    std::mt19937 random(uint32_t(Setting("BATTLES_SEED", 1)));
    size_t before = 0;
    int warmUp = count / 2; // pools and tables have reached their size by then
    for (int i = 0; i < count; ++i) {
        if (i == warmUp) before = BytesInUse();
        tools::BattleOptions o = RandomOptions(random, tools::BattleModes[size_t(i) % tools::BattleModes.size()]);
        std::string line =
            common::Format("battle --mode {0} --players {1} --team {2} --level {3},{4} --seed {5} --threads {6}",
                           o.Mode, o.Players, o.Team, o.Levels[0], o.Levels[1], o.Seed, o.Threads);
        std::printf("%3d %s", i + 1, line.c_str());
        std::fflush(stdout); // so that a battle that crashes or hangs is named
        SCOPED_TRACE(line);

        int64_t errors = common::SimLog::ErrorCount();
        tools::LocalBattle battle(o);
        constexpr int Longest = 30 * 60 * 30; // half an hour
        int ticks = 0;
        auto late = battle.NewFrame(); // has to accept every snapshot of the battle
        for (; ticks < Longest && !battle.IsOver(); ++ticks) {
            battle.Tick();
            if (ticks % 100 == 0) {
                ASSERT_NO_THROW(late->Deserialize(battle.Frame().Serialize()));
            }
        }
        EXPECT_EQ(battle.Status(), o.Mode == "challenge" ? "Finished" : "End");
        EXPECT_EQ(common::SimLog::ErrorCount(), errors);
        std::printf(": %d ticks, %zu KB\n", ticks, BytesInUse() / 1024);
    }
    const size_t after = BytesInUse();
    EXPECT_LT(after, before + (2 << 20)) << "a leak";
}

} // namespace
} // namespace tests
