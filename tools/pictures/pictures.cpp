#include "tools/pictures/pictures.h"

#include <SDL.h>
#include <malloc.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <optional>
#include <vector>

#include "client/setup/offline_battle_scene.h"
#include "common/json.h"
#include "engine/app/application.h"
#include "engine/render/picture.h"
#include "tools/measure.h"
#include "tools/pictures/allocations.h"

namespace tools {
namespace {

constexpr double FrameSeconds = 1.0 / 30;

struct Figures {
    double StartMs = 0, LoadMs = 0;
    std::vector<double> Frame, Interface; // seconds of each frame, and the part of the user interface
    std::vector<double> Allocations;      // number in each frame
    int Draws = 0, InterfaceDraws = 0;
    long Triangles = 0;

    void Note(const engine::Application& app) {
        // Without the simulation, which takes nearly all of Advance and is measured by other benchmarks.
        const engine::FrameTimes& times = app.Times();
        Frame.push_back(times.WithoutDriver() - times.Advance);
        Interface.push_back(times.Interface);
        Allocations.push_back(double(app.Figures().Allocations));
        Draws = std::max(Draws, app.Figures().Draws);
        InterfaceDraws = std::max(InterfaceDraws, app.Figures().InterfaceDraws);
        Triangles = std::max(Triangles, app.Figures().Triangles);
    }
    void Write(const std::filesystem::path& file) const {
        const double copy = SecondsOfACopy();
        common::JsonWriter out;
        out.Object();
        out.Name("frameCopies").Value(Median(Frame) / copy);
        out.Name("hudCopies").Value(Median(Interface) / copy);
        out.Name("draws").Value(Draws);
        out.Name("hudDraws").Value(InterfaceDraws);
        out.Name("triangles").Value(Triangles);
        out.Name("engineAllocations").Value(Median(Allocations));
        out.Name("startMs").Value(StartMs);
        out.Name("loadMs").Value(LoadMs);
        out.Name("memoryMB").Value(int(mallinfo2().uordblks >> 20));
        out.End();
        std::ofstream(file) << out.Text() << "\n";
    }
};

} // namespace

void Save(engine::Application& app, const std::filesystem::path& file) {
    engine::Picture picture;
    picture.Width = int(app.WindowSize().x);
    picture.Height = int(app.WindowSize().y);
    picture.Pixels = app.Picture();
    engine::SavePicture(file.string(), picture);
    std::printf("%s\n", file.c_str());
    std::fflush(stdout); // shows progress, as the next picture may take a while
}

void DrawInto(const std::string& folder) {
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    setenv("SDL_AUDIODRIVER", "dummy", 0);
    std::filesystem::create_directories(folder);
}

int TakePictures(const std::string& folder) {
    DrawInto(folder);
    std::filesystem::path to = folder;
    Figures figures;
    std::optional<engine::Application> window;
    figures.StartMs = Seconds([&] { window.emplace(engine::ApplicationOptions{.Title = "Battle"}); }) * 1000;
    engine::Application& app = *window;
    app.CountAllocations = &AllocationsOfThisThread;
    std::optional<client::OfflineBattleScene> scene;
    auto load = [&] {
        scene.emplace(client::OfflineBattleOptions{.Seed = 4, .Steered = false});
        app.Frame(FrameSeconds);
    };
    figures.LoadMs = Seconds(load) * 1000;
    client::OfflineBattleScene& battle = *scene;

    // Only frames that may be saved are rendered.
    struct Moment {
        double From; // seconds since the start
        bool Fighting;
        const char* Name;
    };
    const Moment moments[] = {{8, false, "battle-1-start"},
                              {12, true, "battle-2-first-shot"},
                              {20, true, "battle-3-fight"},
                              {30, true, "battle-4-later"},
                              {90, false, "battle-5-end"}};
    SDL_Event mouse{}; // keeps the mouse pointer away from the hero
    mouse.type = SDL_MOUSEMOTION;
    mouse.motion.x = 760;
    mouse.motion.y = 250;
    SDL_PushEvent(&mouse);
    double now = 0;
    double last = -10;
    for (Moment moment : moments) {
        moment.From = std::max(moment.From, last + 10); // so that the pictures differ
        for (bool due = false; !due; now += FrameSeconds) {
            const double late = moment.From + 30; // timeout: there may be no fight
            app.DrawsPixels = now > moment.From - 4 * FrameSeconds && (battle.IsFighting() || !moment.Fighting);
            app.Frame(FrameSeconds);
            if (now > 10) figures.Note(app);
            due = now >= moment.From && (!moment.Fighting || battle.IsFighting() || now > late);
        }
        last = now;
        Save(app, to / (std::string(moment.Name) + ".png"));
    }
    figures.Write(to / "figures.json");
    return 0;
}

} // namespace tools
