#include <benchmark/benchmark.h>

#include <chrono>

#include "common/content.h"
#include "lockstep/session/raised_events.h"
#include "sim/model/physics_query.h"
#include "tests/content_folder.h"
#include "tools/arena/arena.h"
#include "tools/training/perspective.h"

// Benchmark: training on duels. Compares a decision, with all its ticks, with the bare ticks; and measures the start of
// an episode. Instead of a trainer, a simple rule decides.
using namespace training;
using Clock = std::chrono::steady_clock;

namespace {

// Approaches the enemy, aims at it, and dodges.
struct Rule : learning::Decider {
    int Count = 0;
    bool Decide(const std::string&, learning::Table& table) override {
        ++Count;
        for (int row = 0; row < table.Rows; ++row) {
            const std::span<uint8_t> mask = table.MaskOf(row);
            const std::span<int32_t> action = table.ActionsOf(row).Discrete;
            action[0] = mask[1];
            action[1] = 0;
            for (int move : {1, 2 + Count / 8 % 2 * 10, 4, 10})
                if (mask[size_t(11 + move)]) action[1] = move;
            action[2] = 3;
        }
        return true;
    }
};

struct Duel {
    learning::Behaviour Behaviour{"Fighter"};
    std::unique_ptr<Arena> Fight;
    Duel() {
        common::SetContentFolder(SourceContentFolder);
        Fight = std::make_unique<Arena>(Behaviour, ArenaOptions());
        Behaviour.SetDecider(std::make_shared<Perspective>(Fight->Agent(0), std::make_shared<Rule>()));
    }
};

void AgentStep(benchmark::State& state) {
    Duel duel;
    tools::LocalBattle& battle = duel.Fight->Battle();
    const auto start = battle.NewFrame(), bare = battle.NewFrame();
    Clock::duration agent{}, ticks{};
    int64_t steps = 0, count = 0;
    for (auto _ : state) { // runs an episode with its agent, then its ticks again with the same inputs
        bool isOver = false;
        duel.Fight->OnEnd = [&](int, Outcome) { isOver = true; };
        std::vector<lockstep::TickInputs> inputs;
        auto steer = battle.Steer;
        battle.Steer = [&](lockstep::TickInputs& tick) {
            steer(tick);
            inputs.push_back(tick);
            for (lockstep::PlayerTickInput& player : inputs.back().Players) {
                // without the agent's physics queries
                player.Data.clear();
                player.Flags = lockstep::TickInputFlags::Repeatable;
            }
        };
        duel.Fight->Restart();
        start->CopyFrom(battle.Frame());
        const auto begin = Clock::now();
        for (; !isOver; ++steps) {
            duel.Fight->Advance();
            duel.Behaviour.Step();
        }
        agent += Clock::now() - begin;
        battle.Steer = steer;
        bare->CopyFrom(*start);
        for (auto [entity, query] : bare->All<sim::PhysicsQuery>())
            bare->Resolve(query->RaycastSensorQueryList).Clear();
        const auto again = Clock::now();
        for (lockstep::TickInputs& tick : inputs) {
            tick.Decode(battle.Context().Commands());
            tools::SimulateVerified(*bare, tick);
            DropEvents(battle.Context().Events());
        }
        ticks += Clock::now() - again;
        count += int64_t(inputs.size());
    }
    using Micros = std::chrono::duration<double, std::micro>;
    state.counters["step_us"] = Micros(agent).count() / double(steps);
    state.counters["ticks"] = double(count) / double(steps);
    state.counters["bare_us"] = Micros(ticks).count() / double(steps);
    state.counters["times_bare"] = Micros(agent).count() / Micros(ticks).count();
}
BENCHMARK(AgentStep)->Unit(benchmark::kMillisecond);

void NewEpisode(benchmark::State& state) {
    Duel duel;
    for (auto _ : state) duel.Fight->Restart();
}
BENCHMARK(NewEpisode)->Unit(benchmark::kMicrosecond);

} // namespace

BENCHMARK_MAIN();
