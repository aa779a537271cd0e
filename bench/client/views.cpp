#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <vector>

#include "client/screens/offline_battle.h"
#include "common/content.h"
#include "engine/app/application.h"
#include "engine/scene/scene.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/runner.h"
#include "tests/content_folder.h"

// What the views of a full battle cost in a frame without ticks, in copies of 1 MiB: bench_client_views
using Clock = std::chrono::steady_clock;

template <class Fn>
static double Median(const Fn& call) {
    std::vector<double> times;
    for (int i = 0; i < 500; ++i) {
        const Clock::time_point start = Clock::now();
        call();
        times.push_back(std::chrono::duration<double>(Clock::now() - start).count());
    }
    std::nth_element(times.begin(), times.begin() + 250, times.end());
    return times[250];
}

int main() {
    common::SetContentFolder(SourceContentFolder);
    engine::Application app({.Headless = true});
    client::OfflineBattleOptions battleOptions;
    battleOptions.Steered = false;
    client::OfflineBattleScene battle(battleOptions);
    for (int i = 0; i < 30 * 14; ++i) app.Frame(1 / 30.);

    std::vector<char> from(1 << 20, 1), to(1 << 20);
    const double copy = Median([&] {
        std::memcpy(to.data(), from.data(), to.size());
        asm volatile("" : : "r"(to.data()) : "memory");
    });
    lockstep::SimGame& game = *lockstep::SessionRunner::Default()->Game();
    const double update = Median([&] {
        engine::Scene::BeginFrame(0.001f);
        lockstep::SimEventDispatcher::Deliver(lockstep::UpdateViewCallback{game});
    });
    const double frame = Median([] { engine::Scene::Step(0.001f); });
    std::printf("view update %.2f copies, steps of the scene %.2f; a copy takes %.0f microseconds\n", update / copy,
                frame / copy, copy * 1e6);
}
