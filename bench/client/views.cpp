#include <cstdio>

#include "client/setup/offline_battle_scene.h"
#include "common/content.h"
#include "engine/app/application.h"
#include "engine/scene/scene.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/runner.h"
#include "tests/content_folder.h"
#include "tools/measure.h"

// Benchmark: the cost of a full battle's views in a frame without ticks, in copies of 1 MiB.
int main() {
    common::SetContentFolder(SourceContentFolder);
    engine::Application app({.Headless = true});
    client::OfflineBattleOptions battleOptions;
    battleOptions.Steered = false;
    client::OfflineBattleScene battle(battleOptions);
    for (int i = 0; i < 30 * 14; ++i) app.Frame(1 / 30.);

    const double copy = tools::SecondsOfACopy();
    lockstep::SimGame& game = *lockstep::SessionRunner::Default()->Game();
    const double update = tools::MedianSeconds([&] {
        engine::Scene::BeginFrame(0.001f);
        lockstep::SimEventDispatcher::Deliver(lockstep::UpdateViewCallback{game});
    });
    const double frame = tools::MedianSeconds([] { engine::Scene::Step(0.001f); });
    std::printf("view update %.2f copies, steps of the scene %.2f; a copy takes %.0f microseconds\n", update / copy,
                frame / copy, copy * 1e6);
}
