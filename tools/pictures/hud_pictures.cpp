#include <cstdio>

#include "client/framework/game_data.h"
#include "client/hud/ui_map.h"
#include "client/input/local_command.h"
#include "client/screens/offline_battle.h"
#include "client/views/room_data.h"
#include "engine/app/application.h"
#include "tools/pictures/pictures.h"

namespace tools {

namespace {

struct Screen {
    int Width, Height;
    const char* Name;
};
struct View {
    const char* Map;
    int Players;
    double From; // seconds since the start
    bool ShowsMap;
    const char* Name;
};
constexpr Screen Screens[] = {{1280, 720, "16x9"}, {1600, 720, "20x9"}, {1024, 768, "4x3"}};
constexpr View Views[] = {{"Harbour", 22, 16, false, "signals"},
                          {"Harbour", 22, 40, true, "map"},
                          {"Harbour", 22, 78, true, "poison"},
                          {"Quarry", 12, 30, false, "reward"},
                          {"Orchard", 12, 40, false, "versus"}};

void Take(const std::string& folder, const Screen& screen) {
    engine::Application app({.Title = "Display", .Width = screen.Width, .Height = screen.Height});
    for (const View& view : Views) {
        app.Frame(0); // what the last battle has left goes
        client::OfflineBattleScene battle({.Map = view.Map, .Players = view.Players, .Steered = false});
        constexpr double Step = 1.0 / 30;
        for (double now = 0; now < view.From; now += Step) {
            app.DrawsPixels = now > view.From - 4 * Step;
            if (view.ShowsMap && now > view.From - 1) {
                client::UIMap::Show();
                client::LocalCommand::SendMarkCommand(false, lockstep::FixedVector3(-20, 0, 45));
            }
            app.Frame(Step);
        }
        Save(app, folder + "/hud-" + view.Name + "-" + screen.Name + ".png");
        client::UIMap::Hide();
    }
    app.Frame(0);
}

} // namespace

int TakeHudPictures(const std::string& folder) {
    DrawInto(folder);
    // All signs that there are.
    client::GameData::BattleOpenNewbieTip = client::RoomData::AutoScout = true;
    for (const Screen& screen : Screens) Take(folder, screen);
    return 0;
}

} // namespace tools
