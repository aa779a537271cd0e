#include <cstdio>
#include <fstream>

#include "common/content.h"
#include "common/profiler.h"
#include "common/text.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"
#include "tools/battle/battle_report.h"
#include "tools/battle/effect_names.h"
#include "tools/battle/narrator.h"
#include "tools/battle/rollback_check.h"
#include "tools/command_line.h"
#include "tools/measure.h"

// Plays an offline battle of bots without a window; prints events, results and timing.
namespace {

using namespace sim;
using tools::CommandLine, tools::LocalBattle;

constexpr const char* Help = R"(battle [OPTION...]
  --mode battle|reward|versus|challenge   the mode, on its sample map
  --map NAME          a map of content/Maps, which also sets the mode
  --players N         2 to 22 (22)
  --team 1..5         players in a team (1); versus has two teams
  --level N[,M...]    the bots' strength, 1 to 10, given to the teams in turn (5)
  --seed N            determines the whole battle, also who plays which hero (1)
  --threads 1..4      of the simulation (1)
  --ticks N           stops after N ticks
  --rollback N        after every tick: predicts N ticks, rolls back N ticks, simulates them again, compares checksums
  --join TICK         a second peer joins from a snapshot at this tick; its checksums must stay equal
  --checksums FILE    writes tick and checksum every 30 ticks; all parallel work then runs on the worker threads
  --json              prints only one JSON object
  --profile           prints the time that each part of a tick takes
  --content FOLDER    instead of the source tree's
)";

struct Arguments {
    tools::BattleOptions Battle;
    int Ticks = 0, Rollback = 0, Join = 0;
    std::string Checksums;
    bool Json = false, Profile = false;
};

Arguments Parse(int count, char** texts) {
    Arguments a;
    a.Battle.ShuffleHeroes = true; // else a hero would always have the same spawn point and team
    CommandLine line(Help);
    line.Flag("--json", &a.Json).Flag("--profile", &a.Profile);
    line.Text("--mode", &a.Battle.Mode).Text("--map", &a.Battle.Map).Text("--checksums", &a.Checksums);
    line.Number("--players", &a.Battle.Players, 2, 22).Number("--team", &a.Battle.Team, 1, 5);
    line.Number("--seed", &a.Battle.Seed, INT32_MIN, INT32_MAX).Number("--threads", &a.Battle.Threads, 1, 4);
    line.Number("--ticks", &a.Ticks, 1, INT32_MAX).Number("--rollback", &a.Rollback, 1, 60);
    line.Number("--join", &a.Join, 1, INT32_MAX).Value("--content", &common::SetContentFolder);
    line.Value("--level", [&a](const std::string& levels) {
        a.Battle.Levels.clear();
        for (const std::string& level : common::Split(levels, ','))
            a.Battle.Levels.push_back(CommandLine::ToNumber("--level", level, 1, 10));
    });
    for (const std::string& word : line.Read(count, texts)) CommandLine::FailUnknown(word);
    // With checksums even the smallest work runs in parallel, to find races; else only where it is faster.
    a.Battle.MinParallelMicros = a.Checksums.empty() ? lockstep::LockstepSessionConfig().MinParallelMicros : 0;
    return a;
}

// Errors in the content end the program, including those that the game would only log. Warnings are printed only
// without an error.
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
    if (!error.empty()) throw common::Error(error);
    const auto unknown = tools::FindUnknownEffects({"DB", "Graphs", "Planners"});
    if (!unknown.empty()) throw common::Error(unknown[0]);
    std::fputs(warnings.c_str(), stderr);
    return battle;
}

// Writes the battle's checksum to a file every 30 ticks.
class ChecksumFile {
  public:
    explicit ChecksumFile(const std::string& file) {
        if (file.empty()) return;
        m_out.open(file);
        if (!m_out) throw common::Error("can't write " + file);
    }
    void Tick(Frame& frame) {
        if (!m_out.is_open() || frame.Number() % 30 != 0) return;
        char line[64];
        std::snprintf(line, sizeof line, "%d %016llx\n", frame.Number(),
                      static_cast<unsigned long long>(frame.Global()->HashCode));
        m_out << line;
    }

  private:
    std::ofstream m_out;
};

// Lets a second peer join from a snapshot and compares checksums after every tick.
class JoinCheck {
  public:
    JoinCheck(LocalBattle& battle, int tick) : m_battle(battle), m_tick(tick) {}
    void BeforeTick() {
        if (m_tick && m_battle.Frame().Number() >= m_tick && !m_peer)
            m_peer = std::make_unique<LocalBattle::Peer>(m_battle, m_battle.Frame().Serialize());
    }
    void AfterTick() {
        if (!m_peer) return;
        m_peer->Tick(m_battle.LastInputs());
        if (m_peer->Frame().Checksum() != m_battle.Frame().Checksum())
            throw common::Error(common::Format("the peer that joined differs at tick {0}: {1}",
                                               m_battle.Frame().Number(),
                                               m_battle.Frame().FirstDifference(m_peer->Frame())));
    }
    void End() const {
        if (m_tick && !m_peer)
            throw common::Error(common::Format("no peer joined: the battle was over before tick {0}", m_tick));
    }

  private:
    LocalBattle& m_battle;
    int m_tick;
    std::unique_ptr<LocalBattle::Peer> m_peer;
};

void Play(LocalBattle& battle, const Arguments& a, tools::BattleReport& report) {
    ChecksumFile checksums(a.Checksums);
    tools::Narrator narrator(battle);
    std::unique_ptr<tools::RollbackCheck> rollback;
    if (a.Rollback) rollback = std::make_unique<tools::RollbackCheck>(battle, a.Rollback);
    JoinCheck join(battle, a.Join);
    std::function<void(SimEventBase&)> hear;
    if (!a.Json) hear = [&](SimEventBase& event) { narrator.OnEvent(event); };

    constexpr int MaxTicks = 30 * 60 * 30; // ticks, half an hour: longer than any mode lasts
    while (!battle.IsOver() && report.Ticks < (a.Ticks ? a.Ticks : MaxTicks)) {
        join.BeforeTick();
        if (rollback) rollback->BeforeTick();
        const double seconds = tools::Seconds([&] { battle.Tick(hear); });
        if (battle.Frame().GameStatus() == GameStatus::Gaming) report.TickSeconds.push_back(seconds);
        ++report.Ticks;
        if (!a.Json) narrator.Tick();
        if (rollback) rollback->AfterTick();
        join.AfterTick();
        checksums.Tick(battle.Frame());
    }
    if (a.Ticks == 0 && !battle.IsOver()) throw common::Error("the battle doesn't end");
    join.End();
}

void PrintProfile() {
    const std::string report = common::SimProfiler::Report();
    size_t end = 0;
    for (int line = 0; line < 60 && end < report.size(); ++line) end = report.find('\n', end) + 1; // the slowest parts
    std::fwrite(report.data(), 1, end, stderr);
}

} // namespace

int main(int count, char** texts) {
    try {
        const Arguments arguments = Parse(count, texts);
        const int64_t errorsBefore = common::SimLog::ErrorCount();
        const std::unique_ptr<LocalBattle> battle = Prepare(arguments.Battle);
        if (BirthConfig::IsAITraining && arguments.Ticks == 0)
            throw common::ArgumentError("battles on " + battle->MapName() + " don't end: choose " +
                                        tools::SampleMaps() + ", or give --ticks");
        common::SimProfiler::On = arguments.Profile;
        tools::BattleReport report;
        report.Seconds = tools::Seconds([&] { Play(*battle, arguments, report); });
        report.Errors = common::SimLog::ErrorCount() - errorsBefore;
        if (arguments.Json)
            std::printf("%s\n", report.ToJson(*battle, arguments.Battle).c_str());
        else
            report.Print(*battle);
        if (arguments.Profile) PrintProfile();
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "battle: %s\n", error.what());
        return 1;
    }
}
