#include <array>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <vector>

#include "client/effects/graphics_controller.h"
#include "client/effects/runtime_info.h"
#include "client/setup/offline_battle_scene.h"
#include "common/content.h"
#include "engine/app/application.h"
#include "engine/render/picture.h"
#include "engine/render/pipeline.h"
#include "tests/content_folder.h"
#include "tools/measure.h"

// Benchmark: the cost of rendering a battle at each quality level, relative to the best: bench_client_levels [HEIGHT]
// [FOLDER for screenshots]. With software rendering this is the CPU time of all cores, so other load on the machine
// hardly matters.
int main(int count, char** arguments) {
    constexpr int Levels = client::RuntimeInfo::OptimizeLevelMax + 1, Moments = 6;
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    setenv("SDL_AUDIODRIVER", "dummy", 0);
    common::SetContentFolder(SourceContentFolder);
    const int height = count > 1 ? std::atoi(arguments[1]) : 720;
    engine::Application app({.Title = "Levels", .Width = height * 16 / 9, .Height = height});
    client::OfflineBattleScene battle({.Seed = 4, .Steered = false});
    client::RuntimeInfo::Start();
    client::RuntimeInfo::SetIsInGame(true);
    client::GraphicsController& graphics = client::GraphicsController::Instance();
    graphics.AutoOptimize = false;
    auto play = [&](int frames) {
        for (int i = 0; i < frames; ++i) {
            app.DrawsPixels = i + 1 == frames;
            app.Frame(1 / 30.);
        }
    };
    play(30 * 12);
    std::array<std::vector<double>, Levels> times;
    for (int moment = 0; moment < Moments; ++moment) {
        play(30);
        for (int level = 0; level < Levels; ++level) {
            graphics.OptimizeLevel = level;
            for (int i = 0; i < 2; ++i) app.Frame(1e-6); // lets the render targets be resized
            for (int i = 0; i < 3; ++i) {
                const std::clock_t start = std::clock();
                const std::vector<uint8_t> pixels = app.Picture();
                times[size_t(level)].push_back(double(std::clock() - start) / CLOCKS_PER_SEC);
                if (count > 2 && i == 0 && moment % 3 == 0)
                    engine::SavePicture(common::Format("{0}/moment-{1}-level-{2}.png", arguments[2], moment, level),
                                        {int(app.WindowSize().x), int(app.WindowSize().y), pixels});
            }
        }
    }
    std::array<double, Levels> medians{};
    for (size_t i = 0; i < times.size(); ++i) medians[i] = tools::Median(times[i]);
    for (size_t i = 0; i < medians.size(); ++i)
        std::printf("level %d: %.2f of the best, %.1f ms\n", int(i), medians[i] / medians.back(), medians[i] * 1000);
}
