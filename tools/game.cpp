#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>
#include <string_view>

#include "client/framework/game_setting.h"
#include "client/framework/logger_manager.h"
#include "client/framework/start_up.h"
#include "client/screens/offline_battle.h"
#include "client/screens/screen_hooks.h"
#include "engine/app/application.h"
#include "engine/app/device.h"
#include "tools/pictures/pictures.h"
#include "tools/server/game_server.h"
#include "tools/training/scene/agent_components.h"
#include "tools/training/scene/training_scene.h"

// The whole game, from its first screen on. Without a server's "ADDRESS:PORT", or if that one doesn't answer and the
// player agrees, one of our own runs as long as it.
static void Play(const std::string& address) {
    std::unique_ptr<tools::GameServer> server;
    auto startOwn = [&server] { // nobody else is coming: bots fill the battle soon
        server = std::make_unique<tools::GameServer>(
            tools::ServerOptions{.Accounts = engine::Device::DataFolder() + "/accounts.json",
                                 .BotsFrom = 2000,
                                 .FillAfter = 4000,
                                 .StartAfter = 8000});
        server->Start();
        client::GameSetting::SetServerUrl(server->BaseUrl(), true);
    };
    if (address.empty()) startOwn();
    engine::Application app({.Title = "Battle"});
    if (!address.empty()) {
        client::GameSetting::SetServerUrl("http://" + address);
        client::StartUp::StartOwnServer = startOwn;
    }
    client::ConnectScreens();
    client::StartUp::Begin();
    app.Run();
}

// A battle at once, alone against bots.
static void Fight(const std::string& map) {
    engine::Application app({.Title = "Battle"});
    client::OfflineBattleScene battle({.Map = map});
    app.Run();
}

// Agents play, by a stored policy or a trainer's word; without both a person steers them, which can be recorded.
static void Train(const std::string& policy, const std::string& recordings, const std::string& scene) {
    engine::Application app({.Title = "Battle"});
    training::BattleDemoRecorder::Folder = recordings;
    training::OpenTrainingScene(scene, policy);
    app.Run();
}

// The game in a window, or in pictures.
int main(int count, char** arguments) {
    try {
        if (count > 1 && std::string_view(arguments[1]) == "pictures") {
            if (count == 4 && std::string_view(arguments[3]) == "widgets")
                return tools::TakeWidgetPictures(arguments[2]);
            if (count == 4 && std::string_view(arguments[3]) == "maps") return tools::TakeMapPictures(arguments[2]);
            if (count == 4 && std::string_view(arguments[3]) == "sights") return tools::TakeSightPictures(arguments[2]);
            if (count == 4 && std::string_view(arguments[3]) == "hud") return tools::TakeHudPictures(arguments[2]);
            if (count == 4 && std::string_view(arguments[3]) == "panels") return tools::TakePanelPictures(arguments[2]);
            if (count == 4 && std::string_view(arguments[3]) == "controls")
                return tools::TakeControlPictures(arguments[2]);
            if (count == 4 && std::string_view(arguments[3]) == "heroes") return tools::TakeHeroPictures(arguments[2]);
            if (count == 4 && std::string_view(arguments[3]) == "weapons")
                return tools::TakeWeaponPictures(arguments[2]);
            if (count == 4 && std::string_view(arguments[3]) == "things") return tools::TakeThingPictures(arguments[2]);
            if (count == 4 && std::string_view(arguments[3]) == "effects")
                return tools::TakeEffectPictures(arguments[2]);
            if (count == 4 && std::string_view(arguments[3]) == "sounds") return tools::TakeSoundPictures(arguments[2]);
            if (count == 4 && std::string_view(arguments[3]) == "moves") return tools::TakeMovePictures(arguments[2]);
            if (count != 3) {
                std::fprintf(stderr,
                             "./play pictures FOLDER "
                             "[widgets|maps|sights|hud|panels|controls|heroes|weapons|things|moves|effects|sounds]\n");
                return 2;
            }
            return tools::TakePictures(arguments[2]);
        }
        client::LoggerManager::OpenConsole();
        if (count > 1 && std::string_view(arguments[1]) == "fight")
            Fight(count > 2 ? arguments[2] : "Harbour");
        else if (count > 1 && std::string_view(arguments[1]) == "train")
            Train(count > 2 ? arguments[2] : "", count > 3 ? arguments[3] : "",
                  count > 4 ? arguments[4] : "AITrainingGame");
        else
            Play(count > 1 ? arguments[1] : "");
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    return 0;
}
