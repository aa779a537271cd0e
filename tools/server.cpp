#include <charconv>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <thread>

#include "common/content.h"
#include "common/errors.h"
#include "tools/server/game_server.h"

// Plays all servers that the game talks to.
namespace {

constexpr const char* Help = R"(server [OPTION...]
  --address ADDRESS    whom it answers: 127.0.0.1 only this machine, 0.0.0.0 everybody (127.0.0.1)
  --port N             of HTTP; the next three are for UDP: echo, team rooms, match rooms (8100; 0: any free ones)
  --cdn FOLDER         releases that the game updates itself from
  --accounts FILE      keeps names, passwords and what players have won for the next start
  --admin-key KEY      opens the switches at /admin for whoever knows the key
  --node ADDRESS:MS    one more place that answers the echo, so many ms slower; may be repeated
  --platform-sign-in   takes any name for a platform's player
  --no-bots            only people play
  --tests              players may start a battle by hand
  --content FOLDER     instead of the source tree's
  --until-input-ends   ends when its standard input does: with the program that started it
)";

volatile std::sig_atomic_t s_ends = 0;

int Number(const std::string& name, const std::string& text, int high) {
    int value = -1;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size() || value < 0 || value > high)
        throw common::ArgumentError(name + " takes a number from 0 to " + std::to_string(high));
    return value;
}

int Run(int count, char** texts) {
    tools::ServerOptions options;
    options.Port = 8100;
    bool followsInput = false;
    for (int i = 1; i < count; ++i) {
        std::string name = texts[i];
        auto value = [&]() -> std::string {
            if (++i >= count) throw common::ArgumentError(name + " needs a value");
            return texts[i];
        };
        if (name == "--help") {
            std::fputs(Help, stdout);
            return 0;
        } else if (name == "--address") {
            options.Address = value();
        } else if (name == "--port") {
            options.Port = Number(name, value(), 65532);
        } else if (name == "--cdn") {
            options.Cdn = value();
        } else if (name == "--accounts") {
            options.Accounts = value();
        } else if (name == "--admin-key") {
            options.AdminKey = value();
        } else if (name == "--node") {
            std::string node = value();
            size_t colon = node.find(':');
            if (colon == node.npos) throw common::ArgumentError("--node takes ADDRESS:MS");
            options.Nodes.push_back({node.substr(0, colon), Number(name, node.substr(colon + 1), 10'000)});
        } else if (name == "--platform-sign-in") {
            options.PlatformSignIn = true;
        } else if (name == "--no-bots") {
            options.NoBots = true;
        } else if (name == "--tests") {
            options.Tests = true;
        } else if (name == "--content") {
            common::SetContentFolder(value());
        } else if (name == "--until-input-ends") {
            followsInput = true;
        } else {
            throw common::ArgumentError("no option is called " + name + " (see --help)");
        }
    }
    tools::GameServer server(options);
    server.Start();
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
