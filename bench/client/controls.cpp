#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <vector>

#include "client/framework/vorlan_tools.h"
#include "client/input/battle_indicator.h"
#include "client/input/ui_attack_control.h"
#include "client/input/ui_input_control.h"
#include "client/input/ui_move_control.h"
#include "client/input/ui_prop_control.h"
#include "client/screens/offline_battle.h"
#include "common/content.h"
#include "engine/app/application.h"
#include "engine/scene/scene.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/runner.h"
#include "sim/model/frame.h"
#include "tests/content_folder.h"

// What the controls and the pictures of the aim cost in a frame, with both thumbs on them, in copies of 1 MiB. The aim:
// at most 4, a tenth of what a frame may cost.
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
    using namespace client;
    common::SetContentFolder(SourceContentFolder);
    engine::Application app({.Headless = true});
    OfflineBattleScene battle({});
    while (VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming) app.Frame(1 / 30.);
    for (int i = 0; i < 30; ++i) app.Frame(1 / 30.);

    std::vector<char> from(1 << 20, 1), to(1 << 20);
    const double copy = Median([&] {
        std::memcpy(to.data(), from.data(), to.size());
        asm volatile("" : : "r"(to.data()) : "memory");
    });
    lockstep::SimGame& game = *lockstep::SessionRunner::Default()->Game();
    auto frame = [&] {
        engine::Scene::BeginFrame(0.001f);
        lockstep::SimEventDispatcher::Deliver(lockstep::UpdateViewCallback{game});
        engine::Scene::Step(0.001f);
    };
    UIInputControl::Instance->Owner().SetActive(false);
    BattleIndicator::Hide();
    const double without = Median(frame);
    UIInputControl::Instance->Owner().SetActive(true);
    BattleIndicator::Root()->SetActive(true);
    const double resting = Median(frame);
    auto push = [](Joystick& stick, glm::vec2 way) {
        stick.Press(7, glm::vec2(0));
        stick.DragTo(7, way * stick.movableRadius);
    };
    push(*UIMoveControl::Instance->joystick, {0, 1});
    push(*UIAttackControl::Instance->joystick, {.6f, .8f});
    const double shooting = Median(frame);
    UIAttackControl::Instance->joystick->LetGo();
    push(*UIPropControl::Instance->joystick, {.6f, .7f});
    const double throwing = Median(frame);
    std::printf(
        "controls and aim: at rest %.2f copies, walking and shooting %.2f, walking and throwing %.2f; a copy "
        "takes %.0f microseconds\n",
        (resting - without) / copy, (shooting - without) / copy, (throwing - without) / copy, copy * 1e6);
}
