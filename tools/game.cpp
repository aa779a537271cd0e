#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <random>
#include <string>
#include <string_view>

#include "client/bridge/local_command.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/game_setting.h"
#include "client/framework/logger_manager.h"
#include "client/setup/hot_update_manager.h"
#include "client/setup/offline_battle_scene.h"
#include "client/setup/screen_hooks.h"
#include "client/setup/start_up.h"
#include "engine/app/application.h"
#include "engine/app/device.h"
#include "engine/scene/scene.h"
#include "lockstep/assets/asset.h"
#include "lockstep/assets/map.h"
#include "server/game_server.h"
#include "sim/model/frame.h"
#include "sim/setup/offline_battle.h"

// A server for this player alone, so bots fill its battles soon. Throws if another process has the accounts file open.
static std::unique_ptr<server::GameServer> StartServer() {
    auto server = std::make_unique<server::GameServer>(
        server::ServerOptions{.Accounts = engine::Device::DataFolder() + "/accounts.db",
                              .MaxPlayers = 30,
                              .BotsFrom = 2000,
                              .FillAfter = 4000});
    server->Start();
    client::GameSetting::SetServerUrl(server->BaseUrl(), true);
    return server;
}

// noexcept: the crash report gets the call stack of uncaught errors.
static void Run(engine::Application& app) noexcept { app.Run(); }

// The game from its start screen on. If no server was given, or it doesn't answer and the player agrees, a local server
// runs in this process.
static void Play() {
    std::unique_ptr<server::GameServer> server;
    engine::Application app({.Title = "Battle", .FitsScreen = true});
    client::StartUp::StartLocalServer = [&server] { server = StartServer(); };
    client::ConnectScreens();
    client::StartUp::Begin();
    Run(app);
}

// Starts an offline battle against bots at once, with a random seed if none is given. Leaving it for the lobby opens
// the start screen. commands: see sim/setup/unit_test_system.cpp.
static void Fight(const std::string& map, const std::string& seed, const std::string& commands) {
    std::unique_ptr<server::GameServer> server;
    engine::Application app({.Title = "Battle", .FitsScreen = true});
    const int chosen = seed.empty() ? int(std::random_device()() >> 1) : std::atoi(seed.c_str());
    const int players = map == "Yard" ? 1 : 0; // lessons for a single player
    sim::SharedAssets()->Find<lockstep::SimulationSettings>("Settings")->EnableTestCommands = !commands.empty();
    client::OfflineBattleScene battle({.Map = map, .Players = players, .Seed = chosen});
    if (!commands.empty()) {
        const auto isFighting = [] {
            return client::VorlanTools::GetFrameVerified()->GameStatus() == sim::GameStatus::Gaming;
        };
        app.DrawsPixels = false; // skips the wait before the battle
        while (!isFighting() && !app.IsQuitting()) app.Frame(0.25);
        app.DrawsPixels = true;
        client::LocalCommand::SendCommandTest(commands, "");
    }
    common::Connection left = engine::Scene::Loaded.Add([&](const std::string& scene) {
        if (scene != "Lobby") return;
        left.Disconnect();
        client::StartUp::StartLocalServer = [&server] { server = StartServer(); };
        client::StartUp::Begin();
    });
    Run(app);
}

// A closed terminal ends the game like its window, so a local server still pays for the running battle.
static void QuitWithTerminal() {
    const auto quit = [](int) {
        std::signal(SIGHUP, SIG_IGN); // a second one may follow
        std::raise(SIGTERM);          // SDL quits
    };
    if (std::signal(SIGHUP, quit) == SIG_IGN) std::signal(SIGHUP, SIG_IGN); // started by nohup
}

// The game in a window.
int main(int count, char** arguments) {
    try {
        const std::string_view what = count > 1 ? arguments[1] : "";
        QuitWithTerminal();
        client::LoggerManager::OpenConsole();
        if (!what.empty() && what != "fight")
            client::GameSetting::SetServerUrl((what.find("://") == what.npos ? "http://" : "") + std::string(what));
        client::HotUpdateManager::UseEarlierDownloads(); // before the application loads its first assets
        if (what == "fight")
            Fight(count > 2 ? arguments[2] : "Harbour", count > 3 ? arguments[3] : "", count > 4 ? arguments[4] : "");
        else
            Play();
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    return 0;
}
