#include <malloc.h>

#include <csignal>
#include <cstdio>
#include <string>
#include <thread>

#include "common/content.h"
#include "server/game_server.h"
#include "tools/command_line.h"

// Plays all servers that the game talks to.
namespace {

constexpr const char* Help = R"(server [OPTION...]
  --address ADDRESS    whom it answers: 127.0.0.1 only this machine, 0.0.0.0 everybody (127.0.0.1); a machine with two
                       addresses in one network wants the one that players are told
  --behind-proxy       HTTP comes from this machine alone, through a program that speaks TLS with the players and adds
                       to X-Forwarded-For where they are; without it their passwords can be read on the way
  --port N             of HTTP; the next three are for UDP: echo, team rooms, match rooms (8100; 0: any free ones)
  --cdn FOLDER         releases that the game updates itself from
  --accounts FILE      keeps names, passwords and what players have won for the next start
  --people N           can play at the same time, and as many be in the lobby (2400: what one core relays)
  --admin-key KEY      opens the switches at /admin for whoever knows the key
  --node ADDRESS:MS    one more place that answers the echo, so many ms slower; may be repeated
  --platform-sign-in   takes any name for a platform's player
  --no-bots            only people play
  --tests              players may start a battle by hand, and this machine may ask as much as it likes
  --content FOLDER     instead of the source tree's
  --until-input-ends   ends when its standard input does: with the program that started it
)";

volatile std::sig_atomic_t s_ends = 0;

int Run(int count, char** texts) {
    server::ServerOptions options;
    options.Port = 8100;
    bool followsInput = false;
    tools::CommandLine line(Help);
    line.Text("--address", &options.Address).Number("--port", &options.Port, 0, 65532).Text("--cdn", &options.Cdn);
    line.Text("--accounts", &options.Accounts).Text("--admin-key", &options.AdminKey);
    line.Flag("--platform-sign-in", &options.PlatformSignIn).Flag("--no-bots", &options.NoBots);
    line.Number("--people", &options.People, 1, server::ServerOptions::MostPeople);
    line.Flag("--behind-proxy", &options.IsBehindProxy);
    line.Flag("--tests", &options.Tests).Flag("--until-input-ends", &followsInput);
    line.Value("--content", &common::SetContentFolder);
    line.Value("--node", [&options](const std::string& node) {
        const size_t colon = node.find(':');
        if (colon == node.npos) throw common::ArgumentError("--node takes ADDRESS:MS");
        const int delay = tools::CommandLine::ToNumber("--node", node.substr(colon + 1), 0, 10'000);
        options.Nodes.push_back({node.substr(0, colon), delay});
    });
    for (const std::string& word : line.Read(count, texts)) tools::CommandLine::FailUnknown(word);
    options.IsFreeHere = options.Tests;
    mallopt(M_TRIM_THRESHOLD, 64 << 20); // the memory for many messages is needed again in a moment
    server::GameServer server(options);
    server.Start();
    if (options.Address != "127.0.0.1" && !options.IsBehindProxy)
        std::fprintf(stderr,
                     "Passwords can be read on their way to this server; --behind-proxy is for others' players.\n");
    std::printf("%s\n", server.BaseUrl().c_str());
    std::fflush(stdout);
    for (int signal : {SIGINT, SIGTERM}) std::signal(signal, [](int) { s_ends = 1; });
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
