#include "server/battles/referee.h"

#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <utility>

#include "common/content.h"
#include "common/content_overrides.h"
#include "common/errors.h"
#include "common/log.h"
#include "server/base/clock.h"

namespace server {

// Ticks passed on at once. A batch ends on a checksum tick, so the referee answers it even if no other follows.
static constexpr int TickBatch = 30;
static constexpr int SendBuffer = 1 << 20; // bytes; a snapshot is one message, and may reach the default of 200 KB

static std::string FindProgram() {
    std::error_code none;
    const auto folder = std::filesystem::read_symlink("/proc/self/exe", none).parent_path();
    for (const auto& place : {folder, folder.parent_path()})
        if (access((place / "referee").c_str(), X_OK) == 0) return place / "referee";
    return {};
}

RefereeProgram::RefereeProgram(const ServerOptions& options, std::vector<std::string> maps)
    : Timeout(options.RefereeTimeout * 1000ll),
      RetryInterval(options.RefereeRetryInterval * 1000ll),
      m_file(options.Referee.empty() ? FindProgram() : options.Referee),
      m_maps(std::move(maps)) {
    if (m_file.empty()) throw common::Error("The program \"referee\" is missing in the server's folder.");
    if (m_file == "none") m_file.clear();
}

int RefereeProgram::Connect() {
    for (const bool isNew : {false, true}) {
        if (isNew) Start();
        const int connection = socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
        if (connection < 0)
            return -1; // no descriptor is left; a new program would only end the other battles' processes
        setsockopt(connection, SOL_SOCKET, SO_SNDBUF, &SendBuffer, sizeof SendBuffer);
        if (connect(connection, reinterpret_cast<const sockaddr*>(&m_address), m_size) == 0) return connection;
        close(connection);
    }
    return -1;
}

void RefereeProgram::Start() {
    Stop();
    const int listener = socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0);
    m_size = sizeof(sa_family_t); // the system chooses a free address
    bind(listener, reinterpret_cast<const sockaddr*>(&m_address), m_size);
    m_size = sizeof m_address;
    getsockname(listener, reinterpret_cast<sockaddr*>(&m_address), &m_size);
    listen(listener, SOMAXCONN);
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, listener, STDIN_FILENO);
    std::string content = "CONTENT_DIR=" + common::ContentFolder();
    std::vector<std::string> words = m_maps;
    // The program reads the content folder, and can't know which of its files a download has replaced.
    if (const auto newer = common::GetContentOverrides())
        for (const auto& [path, file] : *newer) words.push_back(path + "=" + file);
    std::vector<char*> arguments{m_file.data()};
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    char* const variables[] = {content.data(), nullptr};
    const int problem = posix_spawn(&m_process, m_file.c_str(), &files, nullptr, arguments.data(), variables);
    if (problem != 0) {
        m_process = 0;
        m_log.Warn("{0} can't be started: {1}", m_file, std::strerror(problem));
    }
    posix_spawn_file_actions_destroy(&files);
    close(listener);
}

void RefereeProgram::Stop() {
    if (m_process == 0) return;
    kill(m_process, SIGKILL);
    waitpid(std::exchange(m_process, 0), nullptr, 0);
}

Referee::Referee(RefereeProgram& program, lockstep::SessionRelay& battle, std::string map, std::vector<std::byte> setup)
    : m_program(program),
      m_battle(battle),
      m_map(std::move(map)),
      m_setup(std::move(setup)),
      m_offset(program.Battles++ % TickBatch) {}

void Referee::Advance(bool isWanted) {
    const std::byte question[]{std::byte(m_battle.WantsState())};
    isWanted |= m_battle.WantsState();
    const int now = m_battle.Tick(), last = isWanted ? now : (now - m_offset) / TickBatch * TickBatch;
    if (m_socket < 0 && last > m_result.Tick) Start();
    while (m_sentTick < last && Send(m_battle.TickAt(m_sentTick + 1))) ++m_sentTick;
    const bool isAnswered = m_result.Tick >= m_requestedTick; // else a late process would get a question with each tick
    if (isWanted && isAnswered && m_sentTick == now && m_requestedTick < now && Send(question)) m_requestedTick = now;
    // Ticks behind the last checksum or question get no answer. They mustn't count as silence if the clock stops there.
    const int expected = std::max(m_requestedTick, m_sentTick / TickBatch * TickBatch);
    if (m_socket >= 0 && (m_result.Tick < expected || m_sentTick < last)) Read();
}

void Referee::Start() {
    const int64_t now = ServerClock::Steady();
    if (!m_program.IsEnabled() || now < m_nextStart) return;
    if (m_tries == MaxTries)
        common::SimLog::Error("The referee of a battle on {0} has failed {1} times in a row. Its last result is paid.",
                              m_map, MaxTries);
    m_nextStart = now + ++m_tries * m_program.RetryInterval;
    m_socket = m_program.Connect();
    const auto& [tick, snapshot] = m_battle.State();
    m_sentTick = tick;
    m_requestedTick = 0;
    m_silentSince = 0;
    constexpr std::byte None[1]{};
    const bool isSent =
        Send(std::as_bytes(std::span(m_map))) && Send(m_setup) && Send(snapshot.empty() ? None : std::span(snapshot));
    if (!isSent) Stop();
}

void Referee::Stop() {
    if (m_socket >= 0) close(std::exchange(m_socket, -1)); // the process ends, too
}

bool Referee::Send(std::span<const std::byte> message) {
    if (m_socket < 0) return false;
    if (send(m_socket, message.data(), message.size(), MSG_NOSIGNAL) >= 0) return true;
    if (errno != EAGAIN) Stop(); // the process has ended
    return false;
}

void Referee::Read() {
    const ssize_t size = recv(m_socket, nullptr, 0, MSG_PEEK | MSG_TRUNC);
    if (size < 0 && errno == EAGAIN) {
        const int64_t now = ServerClock::Steady();
        if (m_silentSince == 0) m_silentSince = now;
        if (now - m_silentSince <= (m_tries + 1) * m_program.Timeout) return; // on a slow machine it may need longer
        m_program.Stop(); // also if only this battle's process hangs: the others go on from their latest states
        return Stop();
    }
    if (size <= 0) return Stop();
    m_silentSince = 0;
    wire::Bytes answer(static_cast<size_t>(size));
    recv(m_socket, answer.data(), answer.size(), 0);
    wire::PacketReader fields(answer);
    uint64_t checksum = 0;
    wire::BattleResult result;
    fields.Get(checksum);
    fields.Get(result);
    if (checksum != 0) m_battle.SetChecksum(result.Tick, checksum);
    if (const auto state = fields.Rest(); !state.empty()) {
        m_battle.SetState({result.Tick, {state.begin(), state.end()}});
        m_tries = 0;
    }
    if (result.Tick >= m_result.Tick) m_result = std::move(result); // a new process begins at an earlier tick
}

} // namespace server
