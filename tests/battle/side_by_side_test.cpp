#include <gtest/gtest.h>

#include <future>

#include "common/log.h"
#include "sim/commands/env_widget.h"
#include "tools/battle/local_battle.h"

// Several battles in one process must not influence each other.
namespace tests {
namespace {

using Checksums = std::vector<uint64_t>;

std::unique_ptr<tools::LocalBattle> NewBattle(const std::string& mode, int seed) {
    tools::BattleOptions options;
    options.Mode = mode;
    options.Players = 8;
    options.Humans = 1;
    options.Seed = seed;
    options.Threads = 2;
    auto battle = std::make_unique<tools::LocalBattle>(options);
    // The player queries teleports nearby, which reads the map's tables early in a tick.
    battle->Steer = [battle = battle.get()](lockstep::TickInputs& inputs) {
        if (battle->Status() != "Gaming") return;
        sim::CommandEnvWidget question;
        question.Range = 200;
        lockstep::CommandBase* command = &question;
        inputs.Players[0].Flags = inputs.Players[0].Flags | lockstep::TickInputFlags::Command;
        inputs.Players[0].Data = battle->Context().Commands().Encode({&command, 1});
    };
    return battle;
}

void Play(tools::LocalBattle& battle, int ticks, Checksums& checksums) {
    for (int i = 0; i < ticks; ++i) {
        battle.Tick();
        if (battle.Frame().Number() % 30 == 0) checksums.push_back(battle.Frame().Checksum());
    }
}

constexpr int Ticks = 1200;

Checksums Alone(const std::string& mode, int seed) {
    Checksums checksums;
    Play(*NewBattle(mode, seed), Ticks, checksums);
    return checksums;
}

TEST(SideBySide, InTurnOnDifferentMaps) {
    const int64_t errors = common::SimLog::ErrorCount();
    std::vector<std::unique_ptr<tools::LocalBattle>> battles;
    for (const std::string& mode : tools::BattleModes) battles.push_back(NewBattle(mode, 1));
    std::vector<Checksums> checksums(battles.size());
    for (int i = 0; i < Ticks; ++i)
        for (size_t k = 0; k < battles.size(); ++k) Play(*battles[k], 1, checksums[k]);
    for (size_t k = 0; k < battles.size(); ++k)
        EXPECT_EQ(checksums[k], Alone(tools::BattleModes[k], 1)) << tools::BattleModes[k];
    EXPECT_EQ(common::SimLog::ErrorCount(), errors);
}

TEST(SideBySide, OnSeparateThreads) {
    std::vector<std::future<Checksums>> battles;
    for (const std::string& mode : tools::BattleModes)
        for (int seed : {1, 2}) battles.push_back(std::async(std::launch::async, Alone, mode, seed));
    for (size_t k = 0; k < battles.size(); ++k) {
        const std::string& mode = tools::BattleModes[k / 2];
        EXPECT_EQ(battles[k].get(), Alone(mode, int(k % 2) + 1)) << mode;
    }
}

} // namespace
} // namespace tests
