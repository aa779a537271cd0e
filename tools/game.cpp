#include <cstdio>
#include <cstdlib>
#include <memory>
#include <random>
#include <string>
#include <string_view>

#include "client/framework/game_setting.h"
#include "client/framework/logger_manager.h"
#include "client/setup/hot_update_manager.h"
#include "client/setup/offline_battle_scene.h"
#include "client/setup/screen_hooks.h"
#include "client/setup/start_up.h"
#include "engine/app/application.h"
#include "engine/app/device.h"
#include "engine/scene/scene.h"
#include "server/game_server.h"

// Nobody else is coming: bots fill the battle soon. Throws while another game has the accounts.
static std::unique_ptr<server::GameServer> StartServer() {
    auto server = std::make_unique<server::GameServer>(server::ServerOptions{
        .Accounts = engine::Device::DataFolder() + "/accounts.db", .People = 30, .BotsFrom = 2000, .FillAfter = 4000});
    server->Start();
    client::GameSetting::SetServerUrl(server->BaseUrl(), true);
    return server;
}

// The whole game, from its first screen on. Without a server, or if the given one doesn't answer and the player agrees,
// one of our own runs as long as it.
static void Play() {
    std::unique_ptr<server::GameServer> server;
    engine::Application app({.Title = "Battle", .FitsScreen = true});
    client::StartUp::StartOwnServer = [&server] { server = StartServer(); };
    client::ConnectScreens();
    client::StartUp::Begin();
    app.Run();
}

// A battle at once, alone against bots, and always another one unless its seed is given. Who leaves it for the lobby
// gets there by the game's first screen.
static void Fight(const std::string& map, const std::string& seed) {
    std::unique_ptr<server::GameServer> server;
    engine::Application app({.Title = "Battle", .FitsScreen = true});
    const int chosen = seed.empty() ? int(std::random_device()() >> 1) : std::atoi(seed.c_str());
    client::OfflineBattleScene battle({.Map = map, .Players = 0, .Seed = chosen});
    common::Connection left = engine::Scene::Loaded.Add([&](const std::string& scene) {
        if (scene != "Lobby") return;
        left.Disconnect();
        client::StartUp::StartOwnServer = [&server] { server = StartServer(); };
        client::StartUp::Begin();
    });
    app.Run();
}

// The game in a window.
int main(int count, char** arguments) {
    try {
        const std::string_view what = count > 1 ? arguments[1] : "";
        const bool isKnown = what.empty() || what == "fight";
        if (!isKnown && what.find(':') == what.npos) {
            std::fprintf(stderr, "A server is given as ADDRESS:PORT. For all else there is, see ./play --help\n");
            return 2;
        }
        client::LoggerManager::OpenConsole();
        if (!what.empty() && what != "fight") client::GameSetting::SetServerUrl("http://" + std::string(what));
        client::HotUpdateManager::UseEarlierDownloads(); // that server's
        if (what == "fight")
            Fight(count > 2 ? arguments[2] : "Harbour", count > 3 ? arguments[3] : "");
        else
            Play();
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    return 0;
}
