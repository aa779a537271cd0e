#include <cstdio>
#include <cstdlib>
#include <map>
#include <memory>
#include <random>
#include <string>
#include <string_view>
#include <vector>

#include "client/framework/game_setting.h"
#include "client/framework/logger_manager.h"
#include "client/setup/hot_update_manager.h"
#include "client/setup/offline_battle_scene.h"
#include "client/setup/screen_hooks.h"
#include "client/setup/start_up.h"
#include "engine/app/application.h"
#include "engine/app/device.h"
#include "engine/scene/scene.h"
#include "tools/pictures/pictures.h"
#include "tools/server/game_server.h"
#include "tools/training/scene/agent_components.h"
#include "tools/training/scene/training_scene.h"

// Nobody else is coming: bots fill the battle soon. A game that is already open has the accounts.
static std::unique_ptr<tools::GameServer> StartServer() {
    auto server = std::make_unique<tools::GameServer>(
        tools::ServerOptions{.Accounts = engine::Device::DataFolder() + "/accounts.db",
                             .MayForget = true,
                             .People = 30,
                             .BotsFrom = 2000,
                             .FillAfter = 4000});
    server->Start();
    client::GameSetting::SetServerUrl(server->BaseUrl(), true);
    return server;
}

// The whole game, from its first screen on. Without a server's "ADDRESS:PORT", or if that one doesn't answer and the
// player agrees, one of our own runs as long as it.
static void Play(const std::string& address) {
    std::unique_ptr<tools::GameServer> server;
    auto startOwn = [&server] { server = StartServer(); };
    if (address.empty()) startOwn();
    engine::Application app({.Title = "Battle", .FitsScreen = true});
    if (!address.empty()) {
        client::GameSetting::SetServerUrl("http://" + address);
        client::StartUp::StartOwnServer = startOwn;
    }
    client::ConnectScreens();
    client::StartUp::Begin();
    app.Run();
}

// A battle at once, alone against bots, and always another one unless its seed is given. Who leaves it for the lobby
// gets there by the game's first screen.
static void Fight(const std::string& map, const std::string& seed) {
    std::unique_ptr<tools::GameServer> server;
    engine::Application app({.Title = "Battle", .FitsScreen = true});
    const int chosen = seed.empty() ? int(std::random_device()() >> 1) : std::atoi(seed.c_str());
    client::OfflineBattleScene battle({.Map = map, .Players = 0, .Seed = chosen});
    common::Connection left = engine::Scene::Loaded.Add([&](const std::string& scene) {
        if (scene != "Lobby") return;
        left.Disconnect();
        server = StartServer();
        client::StartUp::Begin();
    });
    app.Run();
}

// Agents play, by a stored policy or a trainer's word; without both a person steers them, which can be recorded.
static void Train(const std::string& policy, const std::string& recordings, const std::string& scene) {
    engine::Application app({.Title = "Battle", .FitsScreen = true});
    training::BattleDemoRecorder::Folder = recordings;
    training::OpenTrainingScene(scene, policy);
    app.Run();
}

// A battle, or a sheet of everything of one kind: FOLDER [KIND [WHICH]].
static int Draw(const std::vector<std::string>& arguments) {
    using namespace tools;
    static const std::map<std::string, int (*)(const std::string&)> Sheets = {
        {"widgets", TakeWidgetPictures}, {"maps", TakeMapPictures},         {"sights", TakeSightPictures},
        {"panels", TakePanelPictures},   {"controls", TakeControlPictures}, {"heroes", TakeHeroPictures},
        {"weapons", TakeWeaponPictures}, {"things", TakeThingPictures},     {"moves", TakeMovePictures},
        {"effects", TakeEffectPictures}, {"sounds", TakeSoundPictures},     {"welcome", TakeWelcomePicture},
        {"readme", TakeReadmePicture},
    };
    setenv("SDL_NO_SIGNAL_HANDLERS", "1", 0); // so that it can be stopped: nobody hears of it while drawing
    if (arguments.size() == 1) return TakePictures(arguments[0]);
    const std::string which = arguments.size() > 2 ? arguments[2] : "";
    if (arguments.size() >= 2 && arguments[1] == "films") return TakeFilms(arguments[0], which);
    if (arguments.size() >= 2 && arguments[1] == "hud") return TakeHudPictures(arguments[0], which);
    if (arguments.size() >= 2 && arguments[1] == "modes") return TakeModePictures(arguments[0], which);
    if (arguments.size() == 2)
        if (auto sheet = Sheets.find(arguments[1]); sheet != Sheets.end()) return sheet->second(arguments[0]);
    std::string kinds;
    for (const auto& [kind, draw] : Sheets) kinds += kind + "|";
    std::fprintf(stderr, "./play pictures FOLDER [%sfilms|hud|modes]\n", kinds.c_str());
    return 2;
}

// The game in a window, or in pictures.
int main(int count, char** arguments) {
    try {
        const std::string_view what = count > 1 ? arguments[1] : "";
        const bool isKnown = what.empty() || what == "pictures" || what == "fight" || what == "train";
        if (!isKnown && what.find(':') == what.npos) {
            std::fprintf(stderr, "A server is given as ADDRESS:PORT. For all else there is, see ./play --help\n");
            return 2;
        }
        if (what == "pictures") return Draw({arguments + 2, arguments + count});
        client::LoggerManager::OpenConsole();
        client::HotUpdateManager::UseEarlierDownloads();
        if (what == "fight")
            Fight(count > 2 ? arguments[2] : "Harbour", count > 3 ? arguments[3] : "");
        else if (what == "train")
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
