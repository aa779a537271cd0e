#include "tools/arena/arena.h"

#include <gtest/gtest.h>

#include "common/content.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/kda.h"
#include "sim/tables/prop_config.h"
#include "tests/content_folder.h"
#include "tools/training/perspective.h"

namespace training::tests {
namespace {

// Aims at the enemy or picks up props, and moves towards them as directly as possible.
struct Chase : learning::Decider {
    bool Gathers = false;
    bool Decide(const std::string&, learning::Table& table) override {
        for (int row = 0; row < table.Rows; ++row) {
            const std::span<uint8_t> mask = table.MaskOf(row);
            const std::span<int32_t> action = table.ActionsOf(row).Discrete;
            action[0] = Gathers ? mask[7] * 7 : mask[1];
            action[1] = 0;
            action[2] = 3;
            for (int move : {1, 2, 12, 3, 11, 4, 10})
                if (mask[size_t(11 + move)] && !action[1]) action[1] = move;
        }
        return true;
    }
};

struct Hall {
    learning::Behaviour Behaviour{"Fighter"};
    std::vector<std::unique_ptr<Arena>> Arenas;
    explicit Hall(int count, ArenaOptions options = {}) {
        common::SetContentFolder(SourceContentFolder);
        for (int i = 0; i < count; ++i, ++options.Seed) Arenas.push_back(std::make_unique<Arena>(Behaviour, options));
        Behaviour.SetDecider(std::make_shared<Perspective>(Arenas[0]->Agent(0), Mind));
    }
    std::shared_ptr<Chase> Mind = std::make_shared<Chase>();
    void Play(int decisions) {
        for (; decisions > 0; --decisions) {
            for (auto& arena : Arenas) arena->Advance();
            Behaviour.Step();
        }
    }
};

TEST(Arena, EpisodesDependOnlyOnTheirSeed) {
    Hall alone(1), many(3);
    alone.Play(300);
    many.Play(17);
    auto play = [](Hall& hall) {
        for (size_t i = 0; i < hall.Arenas.size(); ++i) {
            hall.Arenas[i]->SetSeed(5 + int(i));
            hall.Arenas[i]->Restart();
        }
        hall.Play(40);
        return hall.Arenas[0]->Battle().Frame().Checksum();
    };
    const uint64_t first = play(alone);
    EXPECT_EQ(play(many), first) << "other battles don't affect it";
    EXPECT_EQ(play(alone), first);
}

TEST(Arena, AimingWinsAndBotsCanBeObserved) {
    ArenaOptions options;
    options.Level = 1;
    Hall hall(1, options);
    int ends[3] = {};
    hall.Arenas[0]->OnEnd = [&](int, Outcome outcome) { ++ends[int(outcome)]; };
    while (ends[0] + ends[1] + ends[2] < 20) hall.Play(1);
    EXPECT_GT(ends[0], 10);

    options.Watches = true;
    Hall watching(1, options);
    watching.Behaviour.SetDecider(nullptr);
    int moves = 0, shots = 0;
    for (int i = 0; i < 200; ++i) {
        watching.Play(1);
        const Controls pressed = watching.Arenas[0]->Agent(0).OwnBody().Pressed();
        moves += !pressed.Move.IsZero();
        shots += !pressed.Attack.IsZero();
    }
    EXPECT_GT(moves, 20) << "the bot controls itself";
    EXPECT_GT(shots, 0);
}

TEST(Arena, SupportsTeamsOfAgents) {
    Hall hall(1, {.Players = 6, .Agents = 4, .Team = 2});
    std::array<int, 4> ended{};
    hall.Arenas[0]->OnEnd = [&](int agent, Outcome) { ++ended[size_t(agent)]; };
    while (ended[3] < 5) hall.Play(1);
    for (int count : ended) EXPECT_NEAR(count, 5, 1) << "each agent takes part once in each battle";
}

TEST(Arena, AgentsGatherProps) {
    Hall hall(1, {.Agent = "Training/Gatherer", .Agents = 2});
    hall.Mind->Gathers = true;
    int done = 0; // five props end an episode
    for (int i = 0; i < 1500; ++i) {
        hall.Arenas[0]->Advance();
        done += std::ranges::count(hall.Behaviour.Rows().End, int32_t(learning::Ending::Ended));
        hall.Behaviour.Step();
    }
    EXPECT_GT(done, 2);
    for (int32_t id : AgentSettings::Load("Training/Gatherer").PropId)
        EXPECT_NE(sim::PropConfig::TryGet(id), nullptr) << id << " is no prop";
}

TEST(Arena, FruitDecidesVersusBattles) {
    common::SetContentFolder(SourceContentFolder);
    learning::Behaviour behaviour("Fighter");
    ArenaOptions options{.Map = "Orchard", .Agent = "Training/Picker", .Seconds = 5};
    Arena arena(behaviour, options);
    std::vector<Outcome> ends;
    arena.OnEnd = [&](int, Outcome outcome) { ends.push_back(outcome); };
    for (int score : {0, 3, -3}) {
        sim::Frame& frame = arena.Battle().Frame();
        const sim::EntityHandle character = arena.Battle().AvatarOf(score < 0 ? 1 : 0);
        frame.Get<sim::KdaRecord>(character).CurrData.VersusScore = std::abs(score);
        frame.Get<sim::CombatFsm>(character).State = sim::CombatState::Death; // until its rebirth
        for (const size_t before = ends.size(); ends.size() == before;) {
            arena.Advance();
            behaviour.Step();
        }
    }
    EXPECT_EQ(ends, (std::vector{Outcome::Cut, Outcome::Won, Outcome::Lost}));
    options.Players = 3;
    EXPECT_THROW(Arena(behaviour, options), common::ArgumentError);
}

TEST(Arena, InvalidSettingsAreRejected) {
    common::SetContentFolder(SourceContentFolder);
    learning::Behaviour behaviour("Fighter");
    EXPECT_THROW(Arena(behaviour, {.Agents = 3}), common::ArgumentError);
    EXPECT_THROW(Arena(behaviour, {.Agent = "Training/Nobody"}), common::DataError);
    EXPECT_THROW(AgentSettings::Load("Maps/Drill"), common::DataError) << "a file of another kind";
}

} // namespace
} // namespace training::tests
