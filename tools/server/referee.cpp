/*
 * Has an outside program answer questions about battles, one at a time, without holding up the
 * caller. Ask queues a question. Each call of Advance then takes one step: Begin picks a question,
 * writes one block of it to a file in memory and, after the last block, starts the program; later
 * calls look whether it has ended. End reads the answer file and tells the asker. The question at
 * work stays at the front of the queue until End or Forget takes it out.
 */
#include "tools/server/referee.h"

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
#include "tools/server/clock.h"

namespace tools {

static constexpr ptrdiff_t MostQuestions = 16;     // of a kind, before another one
static constexpr int64_t Remembered = 300'000'000; // microseconds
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
Referee::~Referee() { Stop(); }

bool Referee::Ask(Question question) {
    auto lastSeen = [this](int32_t user) {
        auto seen = m_seen.find(user);
        return seen == m_seen.end() ? 0 : seen->second;
    };
    // The one seen longest ago decides, and whoever isn't remembered counts as 0, so a single new
    // face puts a question ahead.
    if (!question.People.empty())
        question.LastSeen = std::ranges::min(question.People | std::views::transform(lastSeen));
    auto isBefore = [&](const Question& each) {
        return each.What == question.What && each.LastSeen <= question.LastSeen;
    };
    // Counts those of its kind that would come no later, equals included: behind 16 with LastSeen
    // 0 another 0 is refused, but where all 16 have 5 a 0 still gets in.
    if (m_program.empty() || std::ranges::count_if(m_questions, isBefore) >= MostQuestions) return false;
    m_questions.push_back(std::move(question));
    return true;
}

// Each kind has its turn, so that disputes don't keep him from finding out who was paid for lies.
void Referee::ChooseNext() {
    auto next = std::ranges::min_element(m_questions, {}, [this](const Question& each) {
        return std::pair(m_looked[size_t(each.What)], each.LastSeen);
    });
    // Begin, Forget and End work on the front; the others keep their order.
    std::rotate(m_questions.begin(), next, next + 1);
    m_begun = m_looked[size_t(m_questions.front().What)] = ServerClock::Steady();
    std::erase_if(m_seen, [this](const auto& each) { return m_begun - each.second > Remembered; });
    for (int32_t user : m_questions.front().People) m_seen[user] = m_begun;
}

void Referee::Forget(const void* asks) {
    // Otherwise the running program's answer would go to whichever question is in front by then.
    // Those who are forgotten aren't told.
    if (!m_questions.empty() && m_questions.front().Asks == asks) Stop();
    std::erase_if(m_questions, [asks](const Question& each) { return each.Asks == asks; });
}

void Referee::Advance() {
    if (m_questions.empty()) return;
    if (m_process == 0) return Begin();
    int status = 0;
    if (waitpid(m_process, &status, WNOHANG) == m_process) {
        m_process = 0;
        const int signal = WIFSIGNALED(status) ? WTERMSIG(status) : 0;
        const bool isEnded = signal == SIGTERM || signal == SIGINT || signal == SIGHUP; // by somebody
        // Set before End, so that it stands while the asker is told; End clears it afterwards.
        m_hasFailed = signal != 0 ? !isEnded : WEXITSTATUS(status) == Unplayable;
        return End(WIFEXITED(status) && WEXITSTATUS(status) == 0);
    }
    if (ServerClock::Steady() - m_begun < Longest) return;
    Stop();
    End(false);
}

void Referee::Begin() {
    if (m_question < 0) {
        ChooseNext();
        m_question = memfd_create("battle", MFD_CLOEXEC);
        m_answer = memfd_create("verdict", MFD_CLOEXEC);
    }
    bool isGiven = m_question >= 0 && m_answer >= 0;
    const Block part = isGiven ? m_questions.front().Battle() : Block();
    // An empty block ends the question. Until then each Advance writes one.
    if (!part.empty()) {
        if (write(m_question, part.data(), part.size()) == ssize_t(part.size())) return; // the next one next time
        isGiven = false;
    }
    if (isGiven) {
        posix_spawn_file_actions_t files;
        posix_spawn_file_actions_init(&files);
        // The copies made by dup2 in the child lack the close-on-exec flag, so the program gets
        // these two and not the originals.
        posix_spawn_file_actions_adddup2(&files, m_question, STDIN_FILENO);
        posix_spawn_file_actions_adddup2(&files, m_answer, STDOUT_FILENO);
        const std::string content = "CONTENT_DIR=" + common::ContentFolder();
        const char *arguments[] = {m_program.c_str(), nullptr}, *variables[] = {content.c_str(), nullptr};
        isGiven = posix_spawn(&m_process, m_program.c_str(), &files, nullptr, const_cast<char**>(arguments),
                              const_cast<char**>(variables)) == 0;
        posix_spawn_file_actions_destroy(&files);
    }
    if (m_question >= 0) close(std::exchange(m_question, -1));
    if (isGiven) return;
    // A failed posix_spawn may leave any value here, and Advance would wait for it.
    m_process = 0;
    End(false);
}

void Referee::End(bool isAnswered) {
    // Taken out, and the answer closed, before Tell: an asker who calls Ask or Forget from there
    // finds nothing at work.
    const Question question = std::move(m_questions.front());
    m_questions.pop_front();
    Verdict verdict;
    try {
        const std::vector<Block> blocks = isAnswered ? ReadBlocks(m_answer) : std::vector<Block>();
        // A checksum, a snapshot and at least one result; the size must fit for the memcpy.
        isAnswered = blocks.size() >= 3 && blocks[0].size() == sizeof verdict.Checksum;
        if (isAnswered) {
            verdict.Tick = question.Tick;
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
    if (m_answer >= 0) close(std::exchange(m_answer, -1));
    question.Tell(isAnswered ? &verdict : nullptr);
    m_hasFailed = false;
}

void Referee::Stop() {
    if (m_process != 0) {
        kill(m_process, SIGKILL);
        // SIGKILL can't be caught, so this wait ends, and no zombie is left.
        waitpid(std::exchange(m_process, 0), nullptr, 0);
    }
    for (int* file : {&m_question, &m_answer})
        if (*file >= 0) close(std::exchange(*file, -1));
}

} // namespace tools
