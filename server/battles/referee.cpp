#include "server/battles/referee.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <utility>

#include "common/content.h"
#include "common/json_record.h"
#include "common/log.h"
#include "common/newer_files.h"
#include "server/base/clock.h"

namespace server {

static constexpr size_t MostQuestions = 2000; // in the queue
// Timeout in microseconds. The process also limits its processor time, but on a busy machine it may get little of it.
static constexpr int64_t Longest = 300'000'000;

// Finds the referee in the folder of the running program, or in the one above. Empty: it isn't there.
static std::string FindProgram() {
    std::error_code none;
    const auto folder = std::filesystem::read_symlink("/proc/self/exe", none).parent_path();
    for (const auto& place : {folder, folder.parent_path()})
        if (access((place / "referee").c_str(), X_OK) == 0) return place / "referee";
    return {};
}

Referee::Referee(std::string program)
    : m_program(program.empty() ? FindProgram() : std::move(program)), m_rules(Rules()) {
    if (m_program == "none") m_program.clear();
}
Referee::~Referee() { Stop(); }

bool Referee::Ask(Question question) {
    if (m_program.empty() || m_questions.size() >= MostQuestions) return false;
    if (question.Places.empty()) question.Places = {""};
    m_questions.push_back(std::move(question));
    return true;
}

void Referee::Forget(const void* asks) {
    std::erase_if(m_questions, [asks](const Question& each) { return each.Asks == asks; });
    if (m_job && m_job->Asked.Asks == asks) Stop();
}

void Referee::Advance() {
    if (!m_job) return m_questions.empty() ? void() : ChooseNext();
    std::optional<Verdict> verdict;
    try {
        if (m_job->Process == 0) return Begin();
        const bool hasEnded = waitpid(m_job->Process, nullptr, WNOHANG) != 0;
        if (!hasEnded && ServerClock::Steady() - m_job->Begun < Longest) return;
        if (hasEnded) m_job->Process = 0;
        verdict = Read();
    } catch (const std::exception& error) { // only this battle stays without a verdict
        common::SimLog::Exception(error);
    }
    const auto tell = std::move(m_job->Asked.Tell);
    Stop(); // first, as the callback may call Ask or Forget
    tell(verdict ? &*verdict : nullptr);
}

void Referee::ChooseNext() {
    const int in = memfd_create("battle", MFD_CLOEXEC), out = memfd_create("verdict", MFD_CLOEXEC);
    if (in < 0 || out < 0) { // out of file descriptors: tried again later
        for (int file : {in, out})
            if (file >= 0) close(file);
        return;
    }
    auto turnOf = [this](const std::string& place) { return m_turns.Of(place); };
    auto first = [&](const Question& each) { return *std::ranges::min_element(each.Places, {}, turnOf); };
    const auto next = std::ranges::min_element(m_questions, {}, [&](const auto& each) { return turnOf(first(each)); });
    const std::string place = first(*next);
    m_job = {std::move(*next), place, ServerClock::Steady(), 0, in, out};
    m_questions.erase(next);
    // The referee process reads the content folder, and can't know which of its files a download has replaced.
    const auto newer = common::GetNewerFiles();
    Block files;
    AddBlock(files, BytesOf(common::ToJson(newer ? *newer : common::NewerFiles())));
    (void)!write(in, files.data(), files.size());
}

void Referee::Begin() {
    const Block part = m_job->Asked.Battle();
    if (!part.empty()) return void(!write(m_job->In, part.data(), part.size()));
    CheckRules();
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, m_job->In, STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&files, m_job->Out, STDOUT_FILENO);
    const std::string content = "CONTENT_DIR=" + common::ContentFolder();
    const char *arguments[] = {m_program.c_str(), nullptr}, *variables[] = {content.c_str(), nullptr};
    int process = 0;
    const int problem = posix_spawn(&process, m_program.c_str(), &files, nullptr, const_cast<char**>(arguments),
                                    const_cast<char**>(variables));
    posix_spawn_file_actions_destroy(&files);
    if (problem != 0) throw common::InvalidOperationError("The referee process can't be started.");
    m_job->Process = process;
}

uint64_t Referee::Rules() const {
    namespace fs = std::filesystem;
    std::error_code gone;
    auto date = [&gone](const fs::path& file) {
        return uint64_t(fs::last_write_time(file, gone).time_since_epoch().count());
    };
    uint64_t dates = date(m_program);
    const auto all = fs::directory_options::skip_permission_denied;
    for (const auto& file : fs::recursive_directory_iterator(common::ContentFolder(), all)) dates += date(file);
    return dates;
}
// After an update the referee process would read newer rules than the clients have, and honest results would differ.
void Referee::CheckRules() const {
    if (Rules() != m_rules)
        throw common::InvalidOperationError("Battles can't be verified after an update until the server is restarted.");
}

Referee::Verdict Referee::Read() const {
    CheckRules(); // again: files may have changed while the process read them
    std::vector<Block> blocks = ReadBlocks(m_job->Out);
    Verdict verdict;
    if (blocks.size() < 3 || blocks[0].size() != sizeof verdict.Checksum)
        throw common::DataError("The referee failed to simulate a battle.");
    std::memcpy(&verdict.Checksum, blocks[0].data(), sizeof verdict.Checksum);
    verdict.Snapshot = std::move(blocks[1]);
    for (size_t i = 2; i < blocks.size(); ++i)
        verdict.Results.push_back(common::FromJson<wire::BattleResult>(
            std::string(reinterpret_cast<const char*>(blocks[i].data()), blocks[i].size())));
    return verdict;
}

void Referee::Stop() {
    if (!m_job) return;
    if (m_job->Process != 0) {
        kill(m_job->Process, SIGKILL);
        waitpid(m_job->Process, nullptr, 0);
    }
    for (int file : {m_job->In, m_job->Out})
        if (file >= 0) close(file);
    m_turns.Take(m_job->Place, ServerClock::Steady() - m_job->Begun);
    m_job.reset();
}

} // namespace server
