#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "client/screens/offline_battle.h"
#include "engine/app/application.h"

// The game in a window.
int main(int, char**) {
    try {
        const char* seconds = std::getenv("SECONDS");
        engine::Application app({.Title = "Battle", .RenderScale = 1, .Samples = 4});
        client::OfflineBattleScene battle({});
        double end = seconds ? std::atof(seconds) : 1e9;
        app.OnAdvance.Add([&](double passed) {
            if ((end -= passed) < 0) app.Quit();
        });
        app.Run();
        const engine::FrameTimes& times = app.Times();
        std::printf("%d draws, %ld triangles, %.2f ms a frame without the driver\n", app.Figures().Draws,
                    app.Figures().Triangles, times.WithoutDriver() * 1000);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    return 0;
}
