#include <malloc.h>

#include <csignal>
#include <cstdio>
#include <filesystem>
#include <string>
#include <thread>

#include "common/content.h"
#include "server/accounts/tables.h"
#include "server/game_server.h"
#include "tools/command_line.h"

// Runs all servers that the game talks to in one process.
namespace {

constexpr const char* Help = R"(server [OPTION...]
  --address ADDRESS    to listen on: 127.0.0.1 for this machine only, 0.0.0.0 for all networks (127.0.0.1); a machine
                       with two addresses in one network needs the one that players connect to
  --behind-proxy       accepts HTTP only from this machine, for a reverse proxy that terminates TLS and sets
                       X-Forwarded-For; without it passwords travel unencrypted
  --port N             of HTTP; the next three ports are for UDP: echo, team rooms, match rooms (8100; 0: any free ones)
  --cdn FOLDER         releases that the game downloads updates from
  --accounts FILE      the database with the players' accounts; without it they are lost when the server ends
  --people N           most players in battles, and as many again in the lobby (2400: what one core can relay; each
                       battle takes another half percent of a core and 2 MB, also one of a single player and bots)
  --voice              lets the members of a team talk to each other
  --admin-key KEY      enables the page /admin, which asks for this key
  --no-bots            fills no battles with bots
  --tests              players may start a battle by hand and have any version of the content, and requests from this
                       machine have no HTTP rate limit
  --content FOLDER     instead of the source tree's
  --until-input-ends   exits when its standard input is closed, and so with the process that started it
)";

volatile std::sig_atomic_t s_ends = 0;

int Run(int count, char** texts) {
    server::ServerOptions options;
    options.Port = 8100;
    bool followsInput = false;
    tools::CommandLine line(Help);
    line.Text("--address", &options.Address).Number("--port", &options.Port, 0, 65532).Text("--cdn", &options.Cdn);
    line.Text("--accounts", &options.Accounts).Text("--admin-key", &options.AdminKey);
    line.Flag("--voice", &options.HasVoice).Flag("--no-bots", &options.NoBots);
    line.Number("--people", &options.MaxPlayers, 1, server::ServerOptions::MaxPlayersLimit);
    line.Flag("--behind-proxy", &options.IsBehindProxy);
    line.Flag("--tests", &options.Tests).Flag("--until-input-ends", &followsInput);
    line.Value("--content", &common::SetContentFolder);
    for (const std::string& word : line.Read(count, texts)) tools::CommandLine::FailUnknown(word);
    if (!options.Cdn.empty() && !std::filesystem::is_directory(options.Cdn))
        throw common::ArgumentError("--cdn: there is no folder " + options.Cdn);
    options.MustStore = true;
    options.ExemptsLocalhost = options.Tests;
    if (!options.Tests) options.Version = server::ServerTables::ContentVersion();
    if (options.Accounts.empty())
        std::fprintf(stderr, "The accounts are lost when the server ends (--accounts).\n");
    else if (!std::filesystem::exists(options.Accounts) || std::filesystem::is_empty(options.Accounts))
        std::fprintf(stderr, "The accounts' file %s is new.\n", std::filesystem::absolute(options.Accounts).c_str());
    mallopt(M_TRIM_THRESHOLD, 64 << 20); // keeps freed memory: bursts of messages need it again soon
    server::GameServer server(options);
    server.Start();
    std::printf("%s\n", server.BaseUrl().c_str());
    std::fflush(stdout);
    if (const int port = server.Port(); options.Address != "127.0.0.1" && !options.IsBehindProxy)
        std::fprintf(
            stderr,
            "Other machines connect with ./play ADDRESS:%d (hostname -I lists this machine's addresses).\n"
            "A firewall has to let in TCP port %d and the UDP ports %d to %d.\n"
            "Passwords reach this server unencrypted. On the Internet, use a reverse proxy (--behind-proxy).\n",
            port, port, port + 1, port + 3);
    const auto end = [](int) { s_ends = 1; };
    for (int signal : {SIGINT, SIGTERM}) std::signal(signal, end);
    if (std::signal(SIGHUP, end) == SIG_IGN) std::signal(SIGHUP, SIG_IGN); // started by nohup
    if (followsInput)
        std::thread([] {
            while (std::getchar() != EOF) {
            }
            s_ends = 1;
        }).detach();
    while (!s_ends) std::this_thread::sleep_for(std::chrono::milliseconds(50));
    return 0;
}

} // namespace

int main(int count, char** texts) {
    try {
        return Run(count, texts);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "server: %s\n", error.what());
        return 1;
    }
}
