#include <cstdio>

#include "client/framework/game_data.h"
#include "client/hud/ui_map.h"
#include "client/screens/offline_battle.h"
#include "engine/app/application.h"
#include "engine/render/picture.h"
#include "tools/pictures/pictures.h"

namespace tools {

int TakeHudPictures(const std::string& folder) {
    DrawInto(folder);
    client::GameData::BattleOpenNewbieTip = true;
    struct View {
        const char* Map;
        int Players;
        double From; // seconds since the start
        bool ShowsMap;
        const char* Name;
    };
    const View views[] = {{"Harbour", 22, 14, false, "hud-signals"},
                          {"Harbour", 22, 40, true, "hud-map"},
                          {"Quarry", 12, 30, false, "hud-reward"},
                          {"Orchard", 12, 40, false, "hud-versus"}};
    engine::Application app({.Title = "Display"});
    for (const View& view : views) {
        app.Frame(0); // what the last battle has left goes
        client::OfflineBattleScene battle({.Map = view.Map, .Players = view.Players, .Steered = false});
        constexpr double Step = 1.0 / 30;
        for (double now = 0; now < view.From; now += Step) {
            app.DrawsPixels = now > view.From - 4 * Step;
            if (view.ShowsMap && now > view.From - 1) client::UIMap::Show();
            app.Frame(Step);
        }
        engine::Picture picture;
        picture.Width = int(app.WindowSize().x), picture.Height = int(app.WindowSize().y);
        picture.Pixels = app.Picture();
        const std::string file = folder + "/" + view.Name + ".png";
        engine::SavePicture(file, picture);
        std::printf("%s\n", file.c_str());
        client::UIMap::Hide();
    }
    return 0;
}

} // namespace tools
