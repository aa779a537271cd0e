#include "tests/server/crowd.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <sstream>
#include <thread>
#include <utility>

#include "common/errors.h"

extern char** environ;

namespace tests {

Program::Program(const char* file, const std::vector<std::string>& arguments) {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
        throw common::InvalidOperationError("no socket for a program");
    fcntl(ends[0], F_SETFL, O_NONBLOCK);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    for (int end : {STDIN_FILENO, STDOUT_FILENO}) posix_spawn_file_actions_adddup2(&actions, ends[1], end);
    std::vector<char*> texts{const_cast<char*>(file)};
    for (const std::string& each : arguments) texts.push_back(const_cast<char*>(each.c_str()));
    texts.push_back(nullptr);
    int failed = posix_spawn(&m_process, file, &actions, nullptr, texts.data(), environ);
    posix_spawn_file_actions_destroy(&actions);
    close(ends[1]);
    m_line = ends[0];
    if (failed) throw common::InvalidOperationError(std::string(file) + " can't be started");
}
Program::~Program() {
    Kill();
    close(m_line);
}
void Program::Kill() {
    if (m_process == 0) return;
    kill(m_process, SIGKILL);
    waitpid(std::exchange(m_process, 0), nullptr, 0);
}

void Program::Stop() {
    if (m_process != 0) kill(m_process, SIGSTOP);
}
void Program::GoOn() {
    if (m_process != 0) kill(m_process, SIGCONT);
}
void Program::Hang(int milliseconds) {
    if (m_process != 0) sigqueue(m_process, SIGUSR1, {.sival_int = milliseconds});
}

void Program::Order(const std::string& line) { send(m_line, (line + "\n").data(), line.size() + 1, MSG_NOSIGNAL); }

void Program::Read() {
    int status = 0;
    const bool ends = m_process != 0 && waitpid(m_process, &status, WNOHANG) == m_process;
    if (ends) m_process = 0; // then the socket has all its lines
    char buffer[65536];
    for (ssize_t size; (size = read(m_line, buffer, sizeof buffer)) > 0;) m_rest.append(buffer, size_t(size));
    for (size_t end; (end = m_rest.find('\n')) != std::string::npos; m_rest.erase(0, end + 1))
        Lines.push_back(m_rest.substr(0, end));
    if (ends && status != 0)
        Lines.push_back(WIFSIGNALED(status) ? "CRASHED by signal " + std::to_string(WTERMSIG(status))
                                            : "CRASHED with exit code " + std::to_string(WEXITSTATUS(status)));
}
std::string Program::Printed(const std::string& word) const {
    auto line = std::find_if(Lines.rbegin(), Lines.rend(), [&](const std::string& l) { return l.starts_with(word); });
    return line == Lines.rend() ? "" : line->substr(word.size()) + " ";
}
int Program::Count(const std::string& word) const {
    return int(std::ranges::count_if(Lines, [&](const std::string& line) { return line.starts_with(word); }));
}

Crowd::Crowd(server::ServerOptions options) : Server(std::move(options)) { Server.Start(); }

OnlinePlayer& Crowd::Add(const std::string& name, const std::string& queue, int battles, int version) {
    Players.push_back(std::make_unique<OnlinePlayer>(PLAYER_PROGRAM, Server.BaseUrl(), name, queue, battles, version));
    return *Players.back();
}
OnlinePlayer& Crowd::AddWholeClient(const std::string& name, const std::string& queue, int battles, int seconds) {
    Players.push_back(std::make_unique<OnlinePlayer>(CLIENT_PROGRAM, Server.BaseUrl(), name, queue, battles, seconds));
    return *Players.back();
}
bool Crowd::Until(const std::function<bool()>& test, int seconds) {
    auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
    while (std::chrono::steady_clock::now() < end) {
        for (auto& player : Players) player->Read();
        if (std::ranges::any_of(Players, [](const auto& player) { return player->HasCrashed(); })) {
            ADD_FAILURE() << "a client has crashed" << LastWords();
            return false;
        }
        if (test()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    return false;
}
bool Crowd::All(const std::string& word) {
    return Until([&] { return std::ranges::all_of(Players, [&](auto& p) { return !p->Printed(word).empty(); }); });
}
bool Crowd::Search(size_t count) {
    const std::string searches = "\"Players\": 1, \"State\": 1";
    return Until([&] {
        const std::string state = Server.State();
        size_t tickets = 0;
        for (size_t at = 0; (at = state.find(searches, at)) != state.npos; ++at) ++tickets;
        return tickets >= count;
    });
}

Crowd::Sums Crowd::Compare() const {
    Sums sums;
    std::map<std::string, std::string> first; // by room and tick
    for (const auto& player : Players)
        for (const std::string& line : player->Lines) {
            std::istringstream words(line);
            std::string word, room, tick, sum;
            if (!(words >> word >> room >> tick >> sum) || word != "SUM") continue;
            auto [known, isNew] = first.try_emplace(room + " " + tick, sum);
            if (!isNew) ++(known->second == sum ? sums.Equal : sums.Different);
        }
    return sums;
}

std::string Crowd::LastWords() const {
    std::string text;
    for (const auto& player : Players) {
        text += "\n" + player->Name + ":";
        size_t count = player->Lines.size();
        for (size_t i = count > 30 ? count - 30 : 0; i < count; ++i) text += "\n    " + player->Lines[i].substr(0, 300);
    }
    return text;
}

} // namespace tests
