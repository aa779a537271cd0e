#include <algorithm>
#include <charconv>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <deque>
#include <fstream>
#include <iostream>

#include "common/json.h"
#include "common/profiler.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/tables/avatar_config.h"
#include "tools/battle/local_battle.h"

// Plays a whole offline battle of bots without a window and tells how it goes.
namespace {

using namespace sim;
using Clock = std::chrono::steady_clock;

constexpr const char* Help = R"(battle [OPTION...]
  --mode battle|reward|versus|challenge   the mode, on its sample map
  --map NAME          a map of content/Maps, and with it the mode
  --players N         2 to 22 (22)
  --team 1..3         players in a team (1)
  --level N[,M...]    the bots' strength, 1 to 10, dealt to the teams in turn (5)
  --seed N            one seed, one battle (1)
  --threads 1..4      of the simulation (1)
  --ticks N           stop there
  --rollback N        after every tick: predict N ticks and throw them away, go back N ticks and simulate them again
  --join TICK         a second peer joins from a snapshot and has to stay equal
  --checksums FILE    a line every 30 ticks: tick, checksum; the threads take even the smallest work then
  --json              one object on standard output, nothing else
  --profile           where the time of a tick goes
  --content FOLDER    instead of the source tree's
)";

struct Arguments {
    tools::BattleOptions Battle;
    int Ticks = 0, Rollback = 0, Join = 0;
    std::string Checksums;
    bool Json = false, Profile = false;
};

[[noreturn]] void Fail(const std::string& line) {
    std::fprintf(stderr, "battle: %s\n", line.c_str());
    std::exit(1);
}

int Number(std::string_view name, std::string_view text, int low, int high) {
    int value = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size() || value < low || value > high)
        Fail(common::Format("{0} takes a number from {1} to {2}", name, low, high));
    return value;
}

Arguments Parse(int count, char** texts) {
    Arguments a;
    for (int i = 1; i < count; ++i) {
        std::string_view name = texts[i];
        auto value = [&]() -> std::string_view {
            if (++i >= count) Fail(std::string(name) + " needs a value");
            return texts[i];
        };
        if (name == "--help")
            std::fputs(Help, stdout), std::exit(0);
        else if (name == "--json")
            a.Json = true;
        else if (name == "--profile")
            a.Profile = true;
        else if (name == "--mode")
            a.Battle.Mode = value();
        else if (name == "--map")
            a.Battle.Map = value();
        else if (name == "--players")
            a.Battle.Players = Number(name, value(), 2, 22);
        else if (name == "--team")
            a.Battle.Team = Number(name, value(), 1, 3);
        else if (name == "--seed")
            a.Battle.Seed = Number(name, value(), INT32_MIN, INT32_MAX);
        else if (name == "--threads")
            a.Battle.Threads = Number(name, value(), 1, 4);
        else if (name == "--ticks")
            a.Ticks = Number(name, value(), 1, INT32_MAX);
        else if (name == "--rollback")
            a.Rollback = Number(name, value(), 1, 60);
        else if (name == "--join")
            a.Join = Number(name, value(), 1, INT32_MAX);
        else if (name == "--checksums")
            a.Checksums = value();
        else if (name == "--content")
            lockstep::SetContentFolder(std::string(value()));
        else if (name == "--level") {
            a.Battle.Levels.clear();
            for (std::string_view rest = value(); !rest.empty();) {
                size_t comma = std::min(rest.find(','), rest.size());
                a.Battle.Levels.push_back(Number(name, rest.substr(0, comma), 1, 10));
                rest.remove_prefix(std::min(comma + 1, rest.size()));
            }
            if (a.Battle.Levels.empty()) Fail("--level takes numbers from 1 to 10");
        } else
            Fail(common::Format("unknown option {0}; see --help", name));
    }
    // Who compares checksums wants to know what the threads do; everybody else wants them to help.
    a.Battle.MinParallelMicros = a.Checksums.empty() ? lockstep::LockstepSessionConfig().MinParallelMicros : 0;
    return a;
}

// Shows a battle to a person: a line when something happens, and one every ten seconds of it.
class Narrator {
  public:
    explicit Narrator(tools::LocalBattle& battle) : m_battle(battle) {}

    void Hear(const SimEventBase& event) {
        if (event.Id == EventKdaBillboard::ID) {
            const auto& kill = static_cast<const EventKdaBillboard&>(event);
            Say(common::Format("{0} {1} {2}", Name(kill.Killer), kill.IsFall ? "downs" : "kills", Name(kill.Victim)));
        }
    }
    void Tick() {
        Frame& frame = m_battle.Frame();
        if (m_battle.Status() != m_status) {
            m_status = m_battle.Status();
            Say("-- " + std::string(m_status) + " --");
        }
        if (frame.GameStatus() != GameStatus::Gaming || frame.Number() % 300 != 0) return;
        int alive = 0;
        std::vector<int32_t> teams;
        for (auto [entity, squad] : frame.All<SquadFlag>()) {
            const CombatFsm* fsm = frame.TryGet<CombatFsm>(entity);
            if (!fsm || !frame.Has<Avatar>(entity) || fsm->State == CombatState::Death) continue;
            ++alive;
            if (std::find(teams.begin(), teams.end(), squad->Flag) == teams.end()) teams.push_back(squad->Flag);
        }
        const PoisonCircle* circle = frame.TryGet<PoisonCircle>(frame.Global()->PoisonCircleEntity);
        Say(common::Format("{0} players in {1} teams alive, circle {2}", alive, int(teams.size()),
                           circle ? circle->CurrRadius.ToInt() : 0));
    }

  private:
    void Say(const std::string& line) {
        int seconds = m_battle.Frame().Number() / m_battle.Frame().UpdateRate();
        std::printf("%2d:%02d  %s\n", seconds / 60, seconds % 60, line.c_str());
        std::fflush(stdout);
    }
    std::string Name(EntityHandle entity) {
        Frame& frame = m_battle.Frame();
        if (const Avatar* avatar = frame.TryGet<Avatar>(entity))
            return common::Format("{0} ({1})", AvatarConfig::GetAvatarData(avatar->AvatarId).Name, UserOf(entity));
        if (frame.Has<PoisonCircle>(entity)) return "The circle";
        return frame.Has<Npc>(entity) ? "A monster" : "Something";
    }
    int32_t UserOf(EntityHandle entity) {
        const InputLink* link = m_battle.Frame().TryGet<InputLink>(entity);
        return link ? link->UserId : 0;
    }
    tools::LocalBattle& m_battle;
    std::string_view m_status;
};

// Goes back N ticks after each tick and simulates them again, after a prediction that is thrown away.
class RollbackCheck {
  public:
    RollbackCheck(tools::LocalBattle& battle, int ticks)
        : m_battle(battle), m_ticks(ticks), m_again(battle.NewFrame()), m_predicted(battle.NewFrame()) {}

    void BeforeTick() {
        if (m_spare.empty()) m_spare.push_back(m_battle.NewFrame());
        m_spare.back()->CopyFrom(m_battle.Frame());
        m_past.push_back({std::move(m_spare.back()), {}});
        m_spare.pop_back();
    }
    void AfterTick() {
        m_past.back().Inputs = m_battle.LastInputs();
        if (int(m_past.size()) > m_ticks) {
            m_spare.push_back(std::move(m_past.front().Frame));
            m_past.pop_front();
        }
        m_predicted->CopyFrom(m_battle.Frame());
        TickInputs guess = m_battle.LastInputs();
        for (PlayerTickInput& input : guess.Players) input.Data.clear();
        guess.Commands.clear();
        for (int i = 0; i < m_ticks; ++i) Simulate(*m_predicted, guess, ++guess.Tick, true);
        m_again->CopyFrom(*m_past.front().Frame);
        for (auto& past : m_past) Simulate(*m_again, past.Inputs, past.Inputs.Tick, false);
        if (m_again->Checksum() != m_battle.Frame().Checksum())
            Fail(common::Format("simulating again differs at tick {0}: {1}", m_battle.Frame().Number(),
                                m_battle.Frame().FirstDifference(*m_again)));
    }

  private:
    struct Past {
        std::unique_ptr<sim::Frame> Frame;
        TickInputs Inputs;
    };
    void Simulate(Frame& frame, TickInputs& inputs, int tick, bool predicted) {
        inputs.Tick = tick;
        predicted ? frame.Simulate(inputs, true) : tools::SimulateVerified(frame, inputs);
        EventQueue& events = m_battle.Context().Events();
        for (SimEventBase *event = events.TakeAll(), *next; event; event = next) {
            next = event->Next;
            events.Release(event);
        }
    }
    tools::LocalBattle& m_battle;
    int m_ticks;
    std::unique_ptr<Frame> m_again, m_predicted;
    std::deque<Past> m_past;
    std::vector<std::unique_ptr<Frame>> m_spare;
};

double Micros(Clock::duration d) { return std::chrono::duration<double, std::micro>(d).count(); }

template <class F>
double MedianMicros(int times, F&& f) {
    std::vector<double> all;
    for (int i = 0; i < times; ++i) {
        auto start = Clock::now();
        f();
        all.push_back(Micros(Clock::now() - start));
    }
    std::nth_element(all.begin(), all.begin() + times / 2, all.end());
    return all[size_t(times / 2)];
}

struct Standing {
    int32_t User, Hero, Team, Level, Rank, Kills, Harm;
};
std::vector<Standing> Standings(tools::LocalBattle& battle) {
    std::vector<Standing> all;
    Frame& frame = battle.Frame();
    for (auto [entity, record] : frame.All<KdaRecord>()) {
        const InputLink* link = frame.TryGet<InputLink>(entity);
        const SquadFlag* squad = frame.TryGet<SquadFlag>(entity);
        const Avatar* avatar = frame.TryGet<Avatar>(entity);
        if (!link || !avatar) continue;
        const KdaRecordData& data = record->ResultData;
        all.push_back({link->UserId, avatar->AvatarId, squad ? squad->Flag : 0, battle.LevelOf(link->UserId), data.Rank,
                       data.KillNum, data.TotalHarmVal});
    }
    std::stable_sort(all.begin(), all.end(), [](const Standing& a, const Standing& b) { return a.Rank < b.Rank; });
    return all;
}

// An error ends the program, also one that the game would live with: the content is to be mended. What was logged on
// the way to it would only say so twice.
std::unique_ptr<tools::LocalBattle> Prepare(const tools::BattleOptions& options) {
    std::string warnings, error;
    auto hold = [&](std::string_view line) { warnings.append(line).append("\n"); };
    auto holdError = [&](std::string_view line) {
        if (error.empty()) error = line;
    };
    struct Guard {
        ~Guard() { common::SimLog::Reset(); }
    };
    std::unique_ptr<tools::LocalBattle> battle;
    {
        Guard guard;
        common::SimLog::Init({}, hold, holdError, holdError);
        battle = std::make_unique<tools::LocalBattle>(options);
    }
    if (!error.empty()) Fail(error);
    std::fputs(warnings.c_str(), stderr);
    return battle;
}

int Run(const Arguments& a) {
    std::ofstream checksums;
    if (!a.Checksums.empty()) {
        checksums.open(a.Checksums);
        if (!checksums) Fail("can't write " + a.Checksums);
    }
    int64_t errorsBefore = common::SimLog::ErrorCount();
    std::unique_ptr<tools::LocalBattle> prepared = Prepare(a.Battle);
    tools::LocalBattle& battle = *prepared;
    Frame& frame = battle.Frame();
    Narrator narrator(battle);
    std::unique_ptr<RollbackCheck> rollback;
    if (a.Rollback) rollback = std::make_unique<RollbackCheck>(battle, a.Rollback);
    std::unique_ptr<tools::LocalBattle::Peer> peer;
    std::vector<double> tickMicros;
    common::SimProfiler::On = a.Profile;

    auto begin = Clock::now();
    int ticks = 0;
    constexpr int Longest = 30 * 60 * 30; // half an hour: no mode lasts that long
    while (!battle.IsOver() && (a.Ticks == 0 ? ticks < Longest : ticks < a.Ticks)) {
        if (a.Join && frame.Number() >= a.Join && !peer)
            peer = std::make_unique<tools::LocalBattle::Peer>(battle, frame.Serialize());
        if (rollback) rollback->BeforeTick();
        auto start = Clock::now();
        battle.Tick(a.Json ? std::function<void(SimEventBase&)>() : [&](SimEventBase& event) { narrator.Hear(event); });
        if (frame.GameStatus() == GameStatus::Gaming) tickMicros.push_back(Micros(Clock::now() - start));
        ++ticks;
        if (!a.Json) narrator.Tick();
        if (rollback) rollback->AfterTick();
        if (peer) {
            peer->Tick(battle.LastInputs());
            if (peer->Frame().Checksum() != frame.Checksum())
                Fail(common::Format("the peer that joined differs at tick {0}: {1}", frame.Number(),
                                    frame.FirstDifference(peer->Frame())));
        }
        if (checksums.is_open() && frame.Number() % 30 == 0) {
            char line[64];
            std::snprintf(line, sizeof line, "%d %016llx\n", frame.Number(),
                          static_cast<unsigned long long>(frame.Global()->HashCode));
            checksums << line;
        }
    }
    double seconds = Micros(Clock::now() - begin) / 1e6;
    if (a.Ticks == 0 && !battle.IsOver()) Fail("the battle doesn't end");
    if (a.Join && !peer) Fail(common::Format("no peer joined: the battle was over before tick {0}", a.Join));

    std::sort(tickMicros.begin(), tickMicros.end());
    auto at = [&](double share) {
        return tickMicros.empty() ? 0.0 : tickMicros[size_t(double(tickMicros.size() - 1) * share)];
    };
    std::vector<Standing> standings = Standings(battle);
    int32_t kills = 0;
    for (const Standing& s : standings) kills += s.Kills;
    int64_t errors = common::SimLog::ErrorCount() - errorsBefore;

    if (a.Json) {
        common::JsonWriter json;
        json.Object();
        auto copy = battle.NewFrame();
        std::vector<char> from(1 << 20, 1), to(1 << 20);
        char checksum[20];
        std::snprintf(checksum, sizeof checksum, "%016llx", static_cast<unsigned long long>(frame.Checksum()));
        json.Name("map")
            .Value(battle.MapName())
            .Name("mode")
            .Value(battle.ModeName())
            .Name("seed")
            .Value(a.Battle.Seed);
        json.Name("players").Value(a.Battle.Players).Name("threads").Value(a.Battle.Threads).Name("ticks").Value(ticks);
        json.Name("status").Value(battle.Status()).Name("checksum").Value(checksum).Name("errors").Value(errors);
        json.Name("seconds").Value(seconds).Name("ticksPerSecond").Value(ticks / std::max(seconds, 1e-9));
        json.Name("tickMicros").Object(true);
        json.Name("median").Value(at(0.5)).Name("p99").Value(at(0.99)).Name("max").Value(at(1)).End();
        json.Name("frameCopyMicros").Value(MedianMicros(201, [&] { copy->CopyFrom(frame); }));
        json.Name("frameBytes").Value(frame.Store().BytesInUse());
        json.Name("copyMiBMicros").Value(MedianMicros(201, [&] {
            std::memcpy(to.data(), from.data(), to.size());
            asm volatile("" : : "r"(to.data()) : "memory");
        }));
        json.Name("kills").Value(kills).Name("ranking").List();
        for (const Standing& s : standings) {
            json.Object(true)
                .Name("userId")
                .Value(s.User)
                .Name("hero")
                .Value(s.Hero)
                .Name("team")
                .Value(s.Team)
                .Name("level")
                .Value(s.Level);
            json.Name("rank").Value(s.Rank).Name("kills").Value(s.Kills).Name("harm").Value(s.Harm).End();
        }
        json.End().End();
        std::printf("%s\n", json.Text().c_str());
    } else {
        std::printf("\nrank  player  hero  team  level  kills    harm\n");
        for (const Standing& s : standings)
            std::printf("%4d  %6d  %4d  %4d  %5d  %5d  %6d\n", s.Rank, s.User, s.Hero, s.Team, s.Level, s.Kills,
                        s.Harm);
        std::printf("\n%d ticks in %.1f s; a tick of the fight takes %.0f us (99%%: %.0f us)\n", ticks, seconds,
                    at(0.5), at(0.99));
    }
    if (a.Profile) {
        std::string report = common::SimProfiler::Report();
        size_t end = 0;
        for (int line = 0; line < 60 && end < report.size(); ++line) end = report.find('\n', end) + 1; // more is dust
        std::fwrite(report.data(), 1, end, stderr);
    }
    return 0;
}

} // namespace

int main(int count, char** texts) {
    Arguments arguments = Parse(count, texts);
    try {
        return Run(arguments);
    } catch (const std::exception& error) {
        Fail(error.what());
    }
}
