#include "tools/arena/arena.h"

#include <chrono>
#include <cstdio>
#include <fstream>

#include "common/file.h"
#include "common/log.h"
#include "learning/bytes.h"
#include "learning/demonstration.h"
#include "learning/stored_policy.h"
#include "learning/trainer_link.h"
#include "tools/command_line.h"
#include "tools/training/perspective.h"

// Headless battles for training and evaluating agents.
using namespace training;

namespace {

constexpr const char* Help = R"(arena WHAT [OPTION...]
  trainer PORT       runs battles for the trainer that listens on this local port, until it disconnects
  play POLICY        plays with a stored policy and prints how many episodes it won
  record FILE        records the observations and actions of bots
  tell FILE OUT      converts a recording to directions relative to the enemy, as trainers use with --plain 0
  --battles N        run side by side, each with its own seed (16)
  --episodes N       to play or to record (1000)
  --plain 0|1        1: map directions, as sensors and actuators use them; 0: relative to the nearest enemy (0)
  --map NAME         (Drill)
  --players N        agents and bots (2)
  --agents N         how many of the players are agents (1)
  --team N           players in a team (1)
  --level N          the bots' strength (1)
  --seconds N        time limit of an episode (30)
  --seed N           (1)
  --agent TEMPLATE   the agent's sensors, actuator and rewards, a file of the content (Training/Fighter)
)";

struct Options {
    ArenaOptions Arena;
    int Battles = 16, Episodes = 1000;
    bool IsPlain = false;
};

// Battles whose agents share one behaviour, so that their decisions are made in one batch.
struct Hall {
    learning::Behaviour Behaviour{"Fighter"};
    std::vector<std::unique_ptr<Arena>> Arenas;

    Hall(ArenaOptions options, int battles) {
        for (int i = 0; i < battles; ++i, ++options.Seed) Arenas.push_back(std::make_unique<Arena>(Behaviour, options));
    }
    // isPlain: the decider gets the sensors' observations as they are, without a Perspective.
    void SetDecider(std::shared_ptr<learning::Decider> decider, bool isPlain) {
        if (!isPlain) decider = std::make_shared<Perspective>(Arenas[0]->Agent(0), std::move(decider));
        Behaviour.SetDecider(std::move(decider));
    }
    void Advance() {
        for (auto& arena : Arenas) arena->Advance();
    }
};

int Train(const std::string& port, const Options& options) {
    const auto link = learning::TrainerLink::Connect(tools::CommandLine::ToNumber("PORT", port, 1, 65535));
    if (!link) throw common::DataError("no trainer listens on port " + port);
    Hall hall(options.Arena, options.Battles);
    hall.SetDecider(link, options.IsPlain);
    while (link->IsOpen()) {
        hall.Advance();
        if (hall.Behaviour.Step()) continue;
        if (const auto seed = link->TakeRestart())
            for (size_t i = 0; i < hall.Arenas.size(); ++i) {
                hall.Arenas[i]->SetSeed(*seed + int32_t(i));
                hall.Arenas[i]->Restart();
            }
    }
    return 0;
}

int Play(const std::string& file, const Options& options) {
    const auto policy = std::make_shared<learning::StoredPolicy>(file);
    Hall hall(options.Arena, options.Battles);
    hall.SetDecider(policy, policy->BehaviourName() == hall.Behaviour.Name());
    int ends[3] = {}, episodes = options.Episodes;
    for (auto& arena : hall.Arenas) arena->OnEnd = [&](int, Outcome outcome) { ++ends[int(outcome)]; };
    while (ends[0] + ends[1] + ends[2] < episodes) {
        hall.Advance();
        hall.Behaviour.Step();
    }
    std::printf("%d episodes: won %d, lost %d, cut off %d\n", ends[0] + ends[1] + ends[2], ends[0], ends[1], ends[2]);
    return 0;
}

std::unique_ptr<std::ostream> Create(const std::string& file) {
    auto out = std::make_unique<std::ofstream>(file, std::ios::binary);
    if (!*out) throw common::DataError("can't write " + file);
    return out;
}
void Close(learning::DemonstrationWriter& writer, const std::string& file) {
    if (!writer.Close()) throw common::DataError("can't write all of " + file);
}

int Record(const std::string& file, const Options& options) {
    ArenaOptions arena = options.Arena;
    arena.Watches = true;
    Hall hall(arena, 1);
    learning::DemonstrationWriter writer(Create(file), hall.Behaviour.Name());
    DUVAgent& agent = hall.Arenas[0]->Agent(0);
    writer.Initialize(agent.ObservationCount(), agent.Spec());
    agent.DemonstrationWriters.insert(&writer);
    int episodes = 0;
    hall.Arenas[0]->OnEnd = [&](int index, Outcome) { episodes += index == 0; };
    while (episodes < options.Episodes) {
        hall.Advance();
        hall.Behaviour.Step();
    }
    Close(writer, file);
    std::printf("%d decisions of %d episodes\n", writer.Steps(), episodes);
    return 0;
}

int ConvertToRelative(const std::string& file, const std::string& out, const Options& options) {
    learning::ByteReader in(common::ReadFile(file), file);
    in.Expect("DEMO");
    if (in.Take<int32_t>() != 1) in.Fail("has another version");
    const std::string name = in.TakeNamed();
    std::vector<float> seen(size_t(in.TakeCount(100000)));
    const learning::ActionSpec spec = in.TakeSpec();
    Hall hall(options.Arena, 1); // its agent defines the layout of the recorded observations
    DUVAgent& agent = hall.Arenas[0]->Agent(0);
    if (int(seen.size()) != agent.ObservationCount() || spec != agent.Spec())
        in.Fail("was recorded by an agent with other sensors or actions");
    Perspective perspective(agent, nullptr);
    learning::DemonstrationWriter writer(Create(out), Perspective::NameOf(name));
    writer.Initialize(perspective.Observations(), Perspective::Spec());
    std::vector<float> continuous(size_t(spec.Continuous)), told(size_t(perspective.Observations()));
    std::vector<int32_t> discrete(spec.Branches.size()), answer(Perspective::Spec().Branches.size());
    while (!in.IsAtEnd()) {
        in.TakeList(std::span(seen));
        in.TakeList(std::span(continuous));
        in.TakeList(std::span(discrete));
        perspective.ToRelative(seen, {}, told, {});
        perspective.FromActions(seen, {continuous, discrete}, answer);
        writer.Decision(told, {{}, answer});
        const float reward = in.Take<float>();
        const auto end = learning::Ending(in.Take<int32_t>());
        end == learning::Ending::None ? writer.Reward(reward) : writer.End(reward, end);
    }
    Close(writer, out);
    std::printf("%d decisions\n", writer.Steps());
    return 0;
}

} // namespace

int main(int count, char** texts) {
    try {
        Options options;
        tools::CommandLine line(Help);
        line.Number("--battles", &options.Battles, 1, 10'000).Number("--episodes", &options.Episodes, 1, INT32_MAX);
        line.Number("--plain", &options.IsPlain, 0, 1).Text("--map", &options.Arena.Map);
        line.Number("--players", &options.Arena.Players, 1, 22).Number("--agents", &options.Arena.Agents, 0, 22);
        line.Number("--team", &options.Arena.Team, 1, 22).Number("--level", &options.Arena.Level, 0, 10);
        line.Number("--seconds", &options.Arena.Seconds, 1, 100'000).Text("--agent", &options.Arena.Agent);
        line.Number("--seed", &options.Arena.Seed, INT32_MIN, INT32_MAX);
        const std::vector<std::string> words = line.Read(count, texts);
        if (words.size() == 2 && words[0] == "trainer") return Train(words[1], options);
        if (words.size() == 2 && words[0] == "play") return Play(words[1], options);
        if (words.size() == 2 && words[0] == "record") return Record(words[1], options);
        if (words.size() == 3 && words[0] == "tell") return ConvertToRelative(words[1], words[2], options);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    std::fputs(Help, stderr);
    return 2;
}
