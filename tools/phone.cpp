#include <SDL_main.h> // phones call SDL_main, which this header makes of main

#include <cstdio>

#include "client/framework/game_setting.h"
#include "client/setup/hot_update_manager.h"
#include "client/setup/screen_hooks.h"
#include "client/setup/start_up.h"
#include "common/errors.h"
#include "engine/app/application.h"

// The game as a phone starts it, without a server of its own. client/setup/README.md lists what a phone's project adds
// here. On a desktop, `build/phone http://127.0.0.1:8100` plays on that server.
int main(int count, char** arguments) {
    try {
        if (count > 1) client::GameSetting::SetServerUrl(arguments[1]);
    } catch (const common::FormatError& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    client::HotUpdateManager::UseEarlierDownloads(); // before the application loads its first assets
    engine::Application app({.Title = "Battle"});
    client::ConnectScreens();
    client::StartUp::Begin();
    app.Run();
    return 0;
}
