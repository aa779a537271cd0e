#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "client/screens/offline_battle.h"
#include "engine/app/application.h"
#include "tools/pictures/pictures.h"

// The game in a window, or in pictures.
int main(int count, char** arguments) {
    try {
        if (count > 1 && std::string_view(arguments[1]) == "pictures") {
            if (count != 3) {
                std::fprintf(stderr, "./play pictures FOLDER\n");
                return 2;
            }
            return tools::TakePictures(arguments[2]);
        }
        engine::Application app({.Title = "Battle"});
        client::OfflineBattleScene battle({});
        app.Run();
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    return 0;
}
