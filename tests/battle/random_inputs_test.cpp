#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <random>

#include "common/log.h"
#include "sim/commands/surrender.h"
#include "sim/model/input.h"
#include "tools/battle/local_battle.h"

// Fuzz test: players send random inputs and commands, some of which no unmodified client sends. Every peer must process
// them alike.
namespace tests {
namespace {

using namespace sim;

class RandomInputs {
  public:
    explicit RandomInputs(uint32_t seed, const CommandFactories& factories) : m_random(seed), m_factories(factories) {}

    void operator()(TickInputs& inputs) {
        for (int i = 0; i < Frame::MaxPlayers; ++i) {
            PlayerTickInput& player = inputs.Players[size_t(i)];
            Input& held = m_held[size_t(i)];
            if (m_random() % 20 == 0) held.MDirection = {Part(), Part()};
            if (m_random() % 10 == 0) held.ADirection = {Part(), Part()};
            if (m_random() % 10 == 0) held.Type = InputType(m_random() % 4);
            player.Input = held.ToByteArray();
            if (!player.Data.empty() || m_random() % 4) continue;
            if (std::unique_ptr<CommandBase> command = AnyCommand()) {
                CommandBase* list[] = {command.get()};
                player.Data = m_factories.Encode(list);
                player.Flags = player.Flags | TickInputFlags::Command;
            }
        }
    }

  private:
    FixedNum Part() { return FixedNum(int(m_random() % 201) - 100) / 100; }

    // A random command whose fields are read from random bytes: mostly small numbers and directions.
    std::unique_ptr<CommandBase> AnyCommand() {
        std::byte noise[96];
        for (size_t at = 0; at < sizeof noise; at += 8) {
            uint64_t word = m_random() % 8;
            if (m_random() % 3 == 0) word = uint64_t(Part().Raw);
            if (m_random() % 16 == 0) word = uint64_t(m_random()) << 32 | m_random();
            std::memcpy(noise + at, &word, 8);
        }
        std::unique_ptr<CommandBase> command =
            m_factories[1 + int(m_random() % uint32_t(m_factories.Count()))].Create();
        if (command->TypeId() == CommandSurrender::ClassId) return nullptr; // or the battle would end
        BitPacker stream(noise);
        try {
            command->Serialize(stream);
        } catch (const common::Error&) {
            return nullptr;
        }
        return command;
    }

    std::mt19937 m_random;
    const CommandFactories& m_factories;
    std::array<Input, Frame::MaxPlayers> m_held;
};

TEST(RandomInputs, EveryPeerProcessesThemAlike) {
    const char* count = std::getenv("BATTLES");
    for (const std::string& mode : tools::BattleModes) {
        tools::BattleOptions options;
        options.Mode = mode;
        options.Humans = options.Players;
        for (options.Seed = 1; options.Seed <= (count ? std::atoi(count) / 16 + 1 : 1); ++options.Seed) {
            SCOPED_TRACE(mode + ", seed " + std::to_string(options.Seed));
            const int64_t errors = common::SimLog::ErrorCount();
            options.Threads = 1;
            tools::LocalBattle one(options);
            options.Threads = 4;
            tools::LocalBattle four(options);
            one.Steer = RandomInputs(uint32_t(options.Seed), one.Context().Commands());
            four.Steer = RandomInputs(uint32_t(options.Seed), four.Context().Commands());
            for (int tick = 0; tick < (count ? 20000 : 2000) && !one.IsOver(); ++tick) {
                one.Tick();
                four.Tick();
                if (tick % 30) continue;
                ASSERT_EQ(one.Frame().Checksum(), four.Frame().Checksum())
                    << tick << ": " << one.Frame().FirstDifference(four.Frame());
            }
            EXPECT_EQ(common::SimLog::ErrorCount(), errors);
        }
    }
}

} // namespace
} // namespace tests
