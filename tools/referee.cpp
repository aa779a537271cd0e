// Simulates online battles while they are fought; see server/battles/referee.h.
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>

#include "common/content_overrides.h"
#include "common/log.h"
#include "lockstep/session/replay.h"
#include "sim/model/frame.h"
#include "sim/model/runtime_config.h"
#include "sim/setup/battle_session.h"
#include "wire/player_results.h"

namespace {

using namespace lockstep;

constexpr int StateInterval = 300;    // ticks between two snapshots
constexpr rlim_t MaxMemory = 1 << 29; // bytes
constexpr time_t MaxSeconds = 5;      // of processor time for a message
constexpr int SendBuffer = 1 << 20;   // bytes; a snapshot is one message, and may reach the default of 200 KB

struct Battle {
    Battle(const std::string& map, std::vector<std::byte> setup) {
        SessionStartParameters parameters;
        parameters.MapName = map;
        parameters.RuntimeConfig = std::move(setup);
        sim::UseBattleRules(parameters);
        Context = parameters.MakeContext(parameters);
        Frame = parameters.MakeFrame(*Context);
        Frame->Start();
    }
    std::unique_ptr<FrameSharedContext> Context;
    std::unique_ptr<FrameCore> Frame;
};

ucred CredentialsAt(int socket) { // of the process at its other end, or of the one that listens on it
    ucred credentials{};
    socklen_t size = sizeof credentials;
    getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &credentials, &size);
    return credentials;
}

// Exits when the server has closed the connection.
wire::Bytes Receive(int connection) {
    const ssize_t size = recv(connection, nullptr, 0, MSG_PEEK | MSG_TRUNC);
    if (size <= 0) _exit(0);
    wire::Bytes message(static_cast<size_t>(size));
    recv(connection, message.data(), message.size(), 0);
    const itimerval limit{{}, {MaxSeconds, 0}};
    setitimer(ITIMER_PROF, &limit, nullptr);
    return message;
}

// The server's messages: the map's name, the runtime config, a snapshot to start from (a single byte: none), then each
// tick. Later a single byte asks for the result, and if it isn't 0 for a snapshot, too. Answers: the checksum (0:
// none), the result, and sometimes a snapshot.
void SimulateBattle(int connection) {
    const wire::Bytes map = Receive(connection);
    const Battle battle({reinterpret_cast<const char*>(map.data()), map.size()}, Receive(connection));
    auto& frame = static_cast<sim::Frame&>(*battle.Frame);
    if (const wire::Bytes snapshot = Receive(connection); snapshot.size() > 1) {
        frame.Deserialize(snapshot);
        frame.OnResync();
    }
    while (true) {
        const wire::Bytes message = Receive(connection);
        const bool isQuestion = message.size() == 1;
        const uint64_t checksum = isQuestion ? 0 : Replay(frame, message);
        if (!isQuestion && checksum == 0) continue;
        const wire::BattleResult result = wire::BattleResultOf(frame);
        wire::PacketWriter answer;
        answer.Put(checksum);
        answer.Put(result);
        wire::Bytes bytes = answer.Data();
        if (isQuestion ? message[0] != std::byte(0) : result.Tick % StateInterval == 0) {
            const wire::Bytes snapshot = frame.Serialize();
            bytes.insert(bytes.end(), snapshot.begin(), snapshot.end());
        }
        if (send(connection, bytes.data(), bytes.size(), MSG_NOSIGNAL) < 0) return;
    }
}

void Log(const std::exception& error) { std::fprintf(stderr, "referee: %s\n", error.what()); }

// Loads its assets, which all processes then share.
void LoadMap(const std::string& map) {
    try {
        Battle(map, sim::RuntimeConfig::ToByteArray({}));
    } catch (const std::exception& error) { // battles on the other maps don't need it
        Log(error);
    }
}

} // namespace

// Arguments: maps to load at once, and "PATH=FILE" for downloaded files that replace others. The standard input is a
// socket that accepts battles.
int main(int count, char** arguments) {
    // These signals may reach the server's whole process group, but the server needs the last results.
    for (int signal : {SIGINT, SIGTERM, SIGHUP}) std::signal(signal, SIG_IGN);
    std::signal(SIGCHLD, SIG_IGN);
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (getppid() != CredentialsAt(STDIN_FILENO).pid) return 1; // the server ended before the line above
    closefrom(3); // of the server's connections; some libraries let other programs inherit theirs
#ifndef __SANITIZE_ADDRESS__
    const rlimit limit{MaxMemory, MaxMemory}; // far too little for the sanitizer
    setrlimit(RLIMIT_DATA, &limit);
#endif
    (void)!nice(10); // running battles have priority
    common::SimLog::Init({}, {}, {}, {});
    try {
        common::ContentOverrides newer;
        const std::vector<std::string> words(arguments + 1, arguments + count);
        for (const std::string& word : words)
            if (const size_t end = word.find('='); end != word.npos) newer[word.substr(0, end)] = word.substr(end + 1);
        common::SetContentOverrides(std::make_shared<const common::ContentOverrides>(newer));
        for (const std::string& word : words)
            if (word.find('=') == word.npos) LoadMap(word);
        for (int connection; (connection = accept(STDIN_FILENO, nullptr, nullptr)) >= 0; close(connection)) {
            if (CredentialsAt(connection).uid != getuid() || fork() != 0) continue;
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            setsockopt(connection, SOL_SOCKET, SO_SNDBUF, &SendBuffer, sizeof SendBuffer);
            close(STDIN_FILENO); // else its address would stay open after this program's end
            SimulateBattle(connection);
            return 1;
        }
    } catch (const std::exception& error) {
        Log(error);
    }
    return 1;
}
