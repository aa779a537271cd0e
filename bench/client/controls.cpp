#include <cstdio>

#include "client/bridge/vorlan_tools.h"
#include "client/input/battle_indicator.h"
#include "client/input/ui_attack_control.h"
#include "client/input/ui_input_control.h"
#include "client/input/ui_move_control.h"
#include "client/input/ui_prop_control.h"
#include "client/setup/offline_battle_scene.h"
#include "common/content.h"
#include "engine/app/application.h"
#include "engine/scene/scene.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/runner.h"
#include "sim/model/frame.h"
#include "tests/content_folder.h"
#include "tools/measure.h"

// Benchmark: the cost per frame of the touch controls and aim indicators while both are in use, in copies of 1 MiB.
// Target: at most 4, a tenth of the frame budget.
int main() {
    using namespace client;
    common::SetContentFolder(SourceContentFolder);
    engine::Application app({.Headless = true});
    OfflineBattleScene battle({});
    while (VorlanTools::GetFrameVerified()->GameStatus() != sim::GameStatus::Gaming) app.Frame(1 / 30.);
    for (int i = 0; i < 30; ++i) app.Frame(1 / 30.);

    const double copy = tools::SecondsOfACopy();
    lockstep::SimGame& game = *lockstep::SessionRunner::Default()->Game();
    auto frame = [&] {
        engine::Scene::BeginFrame(0.001f);
        lockstep::SimEventDispatcher::Deliver(lockstep::UpdateViewCallback{game});
        engine::Scene::Step(0.001f);
    };
    UIInputControl::Instance->Owner().SetActive(false);
    BattleIndicator::Hide();
    const double without = tools::MedianSeconds(frame);
    UIInputControl::Instance->Owner().SetActive(true);
    BattleIndicator::Root()->SetActive(true);
    const double resting = tools::MedianSeconds(frame);
    auto push = [](Joystick& stick, glm::vec2 direction) {
        stick.Press(7, glm::vec2(0));
        stick.DragTo(7, direction * stick.movableRadius);
    };
    push(*UIMoveControl::Instance->joystick, {0, 1});
    push(*UIAttackControl::Instance->joystick, {.6f, .8f});
    const double shooting = tools::MedianSeconds(frame);
    UIAttackControl::Instance->joystick->Cancel();
    push(*UIPropControl::Instance->joystick, {.6f, .7f});
    const double throwing = tools::MedianSeconds(frame);
    std::printf(
        "controls and aim: at rest %.2f copies, walking and shooting %.2f, walking and throwing %.2f; a copy "
        "takes %.0f microseconds\n",
        (resting - without) / copy, (shooting - without) / copy, (throwing - without) / copy, copy * 1e6);
}
