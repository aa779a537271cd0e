#include "tools/server/battles/referee.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <ranges>
#include <utility>

#include "common/content.h"
#include "common/json_record.h"
#include "common/log.h"
#include "tools/server/base/clock.h"

namespace tools {

static constexpr ptrdiff_t MostQuestions = 16;          // of a kind, before another one
static constexpr int64_t LooksRemembered = 300'000'000; // microseconds
// Microseconds; he ends by himself when he has had his share of the processor. On a busy machine that takes long.
static constexpr int64_t Longest = 300'000'000;

// Beside the program that runs, or where its folder lies.
static std::string FindProgram() {
    std::error_code none;
    const auto folder = std::filesystem::read_symlink("/proc/self/exe", none).parent_path();
    for (const auto& place : {folder, folder.parent_path()})
        if (access((place / "referee").c_str(), X_OK) == 0) return place / "referee";
    return {};
}

Referee::Referee(std::string program) : m_program(program.empty() ? FindProgram() : std::move(program)) {
    if (m_program == "none") m_program.clear();
}
Referee::~Referee() { std::ranges::for_each(m_looks, Stop); }

bool Referee::HasTimeFor(About what) const { return std::ranges::count(m_questions, what, &Question::What) < 4; }

void Referee::FindTurn(Question& question) const {
    auto lastSeen = [this](const std::string& place) {
        auto seen = m_seen.find(place);
        return seen == m_seen.end() ? 0 : seen->second;
    };
    if (!question.Places.empty())
        question.LastSeen = std::ranges::min(question.Places | std::views::transform(lastSeen));
}

bool Referee::Ask(Question question) {
    FindTurn(question);
    auto isBefore = [&](const Question& each) {
        return each.What == question.What && each.LastSeen <= question.LastSeen;
    };
    const auto before =
        std::ranges::count_if(m_questions, isBefore) + std::ranges::count_if(m_looks, isBefore, &Look::Asked);
    if (m_program.empty() || before >= MostQuestions) return false;
    m_questions.push_back(std::move(question));
    return true;
}

// Each kind has as much of his time, so that disputes don't keep him from finding out who was paid for lies: altered
// games can make a battle that takes half a minute, and quarrel about it without end.
void Referee::ChooseNext() {
    const int in = memfd_create("battle", MFD_CLOEXEC), out = memfd_create("verdict", MFD_CLOEXEC);
    if (in < 0 || out < 0) { // others have all files just now
        for (int file : {in, out})
            if (file >= 0) close(file);
        return;
    }
    auto next = std::ranges::min_element(m_questions, {}, [this](const Question& each) {
        return std::pair(m_looked[size_t(each.What)], each.LastSeen);
    });
    m_looks.push_back({std::move(*next)});
    m_questions.erase(next);
    Look& look = m_looks.back();
    look.Begun = ServerClock::Steady();
    std::erase_if(m_seen, [&](const auto& each) { return look.Begun - each.second > LooksRemembered; });
    for (const std::string& place : look.Asked.Places) m_seen[place] = look.Begun;
    for (Question& each : m_questions) FindTurn(each); // whoever asks much at once has had his
    look.In = in, look.Out = out;
}

void Referee::Forget(const void* asks) {
    std::erase_if(m_questions, [asks](const Question& each) { return each.Asks == asks; });
    auto isAsked = [asks](const Look& each) { return each.Asked.Asks == asks; };
    for (Look& look : m_looks | std::views::filter(isAsked)) Stop(look), Count(look); // as long as he has looked
    std::erase_if(m_looks, isAsked);
}

void Referee::Advance() {
    if (m_looks.size() < AtOnce && !m_questions.empty()) ChooseNext();
    for (auto look = m_looks.begin(); look != m_looks.end(); ++look) {
        const std::optional<bool> hasAnswer = look->Process != 0 ? HasAnswer(*look)
                                              : Begin(*look)     ? std::nullopt
                                                                 : std::optional(false);
        if (!hasAnswer) continue;
        Look ended = std::move(*look);
        m_looks.erase(look);
        return End(std::move(ended), *hasAnswer); // whoever is told may ask for more
    }
}

std::optional<bool> Referee::HasAnswer(Look& look) {
    int status = 0;
    if (waitpid(look.Process, &status, WNOHANG) == look.Process) {
        look.Process = 0;
        const int signal = WIFSIGNALED(status) ? WTERMSIG(status) : 0;
        const bool isEnded = signal == SIGTERM || signal == SIGINT || signal == SIGHUP; // by somebody
        m_hasFailed = signal != 0 ? !isEnded : WEXITSTATUS(status) == Unplayable;
        return WIFEXITED(status) && WEXITSTATUS(status) == 0;
    }
    if (ServerClock::Steady() - look.Begun < Longest) return {};
    return false;
}

bool Referee::Begin(Look& look) {
    const Block part = look.Asked.Battle();
    if (!part.empty())
        return write(look.In, part.data(), part.size()) == ssize_t(part.size()); // the next one next time
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, look.In, STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&files, look.Out, STDOUT_FILENO);
    const std::string content = "CONTENT_DIR=" + common::ContentFolder();
    const char *arguments[] = {m_program.c_str(), nullptr}, *variables[] = {content.c_str(), nullptr};
    const bool isBegun = posix_spawn(&look.Process, m_program.c_str(), &files, nullptr, const_cast<char**>(arguments),
                                     const_cast<char**>(variables)) == 0;
    posix_spawn_file_actions_destroy(&files);
    if (!isBegun) look.Process = 0;
    close(std::exchange(look.In, -1));
    return isBegun;
}

void Referee::End(Look look, bool isAnswered) {
    Verdict verdict;
    try {
        const std::vector<Block> blocks = isAnswered ? ReadBlocks(look.Out) : std::vector<Block>();
        isAnswered = blocks.size() >= 3 && blocks[0].size() == sizeof verdict.Checksum;
        if (isAnswered) {
            verdict.Tick = look.Asked.Tick;
            std::memcpy(&verdict.Checksum, blocks[0].data(), sizeof verdict.Checksum);
            verdict.Snapshot = blocks[1];
            for (size_t i = 2; i < blocks.size(); ++i)
                verdict.Results.push_back(common::FromJson<client::BattleResult>(
                    std::string(reinterpret_cast<const char*>(blocks[i].data()), blocks[i].size())));
        }
    } catch (const common::Error& error) {
        common::SimLog::Exception(error);
        isAnswered = false;
    }
    Stop(look);
    Count(look);
    look.Asked.Tell(isAnswered ? &verdict : nullptr);
    m_hasFailed = false;
}

void Referee::Count(const Look& look) {
    // Microseconds: who hasn't needed him for long has no more than that. Nobody waits for shorter battles.
    const int64_t lead = look.Asked.What == About::Ticks ? 0 : 30'000'000;
    int64_t& had = m_looked[size_t(look.Asked.What)];
    had = std::max(had, std::ranges::max(m_looked) - lead) + ServerClock::Steady() - look.Begun;
}

void Referee::Stop(Look& look) {
    if (look.Process != 0) {
        kill(look.Process, SIGKILL);
        waitpid(std::exchange(look.Process, 0), nullptr, 0);
    }
    for (int* file : {&look.In, &look.Out})
        if (*file >= 0) close(std::exchange(*file, -1));
}

} // namespace tools
