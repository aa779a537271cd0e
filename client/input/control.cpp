// Mouse and keys of a desk, as other hands on the controls of the touch screen.
#include "client/bridge/battle.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/local_command.h"
#include "client/bridge/numbers.h"
#include "client/bridge/panels.h"
#include "client/bridge/vorlan_tools.h"
#include "client/input/ui_attack_control.h"
#include "client/input/ui_input_control.h"
#include "client/input/ui_move_control.h"
#include "engine/app/application.h"
#include "engine/app/input.h"
#include "engine/render/camera.h"
#include "engine/ui/canvas.h"
#include "engine/ui/pointer.h"
#include "sim/actors/prop_node_utils.h"
#include "sim/combat/combat_fsm_pick.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/prop_config.h"

namespace client::Control {
using namespace lockstep;

static glm::vec2 s_pointer{0.5f};
constexpr int MouseOutside = -3; // the mouse, where the interface doesn't have it

// From the character to where the mouse points, at the height of its gun.
static glm::vec2 AimWay() {
    auto* me = EntityViewUpdaterPool::ViewOf(Battle::Own());
    if (!me || !engine::Camera::Main) return glm::vec2(0);
    glm::mat4 back = glm::inverse(engine::Camera::Main->ViewProjection());
    glm::vec2 p{s_pointer.x * 2 - 1, 1 - s_pointer.y * 2};
    glm::vec4 a = back * glm::vec4(p, -1, 1), b = back * glm::vec4(p, 1, 1);
    glm::vec3 from = glm::vec3(a) / a.w, to = glm::vec3(b) / b.w;
    glm::vec3 hit = glm::mix(from, to, (from.y - .95f) / (from.y - to.y));
    glm::vec2 way{hit.x - me->Owner().Position.x, hit.z - me->Owner().Position.z};
    return glm::length(way) < .05f ? glm::vec2(0) : glm::normalize(way);
}

struct Prop {
    int Node = 0, Inst = 0, Id = 0;
};
static Prop Nearest() {
    sim::Frame& f = Battle::Frame();
    const Pose3D* pose = f.TryGet<Pose3D>(Battle::Own());
    Prop best;
    const auto* fsm = f.TryGet<sim::CombatFsm>(Battle::Own());
    if (!pose || !fsm || fsm->State == sim::CombatState::Death || f.GameStatus() != sim::GameStatus::Gaming)
        return best;
    FixedNum reach = sim::PropNodeUtils::PickReach(f, Battle::Own());
    for (auto&& [id, node] : f.Resolve(f.Global()->PropNodeDict)) {
        FixedNum distance = Distance(pose->Position.XZ(), node.Vector2);
        if (distance > reach) continue;
        for (const sim::PropInst& prop : f.Resolve(node.Props))
            if (sim::CombatFsmPick::CheckCanPickThisProp(f, Battle::Own(), node.NodeId, prop.InstId))
                reach = distance, best = {node.NodeId, prop.InstId, prop.PropId};
    }
    return best;
}
static void Switch(int slot) {
    // The simulation takes a second press as "put it away", and fists have no slot in the display.
    const auto* hands = Battle::Frame().TryGet<sim::WeaponContainer>(Battle::Own());
    if (hands && hands->CurIndex != slot && UIAttackControl::Instance) UIAttackControl::Instance->SwitchTo(slot);
}
static void PickUp() {
    if (Prop prop = Nearest(); prop.Node) LocalCommand::SendQuickPickCommand(prop.Node, prop.Inst);
}

// The move stick takes fingers far around it, where the mouse may still fire.
static bool IsFree(const engine::Press& press) {
    if (!press.Taken) return true;
    const UIMoveControl* move = UIMoveControl::Instance.Get();
    const glm::vec2 at(press.At.x * float(engine::Screen::Width()), (1 - press.At.y) * float(engine::Screen::Height()));
    return move && !move->joystick->IsHeldBy(engine::Pointer::Mouse) && engine::Pointers::At(at) == &move->Owner();
}

// The mouse holds the attack stick as a finger would: it is pushed to where the mouse points.
static void Aim() {
    UIAttackControl* control = UIAttackControl::Instance.Get();
    if (!control || !control->joystick || !control->joystick->IsLive()) return;
    Joystick& stick = *control->joystick;
    auto push = [&stick] {
        if (stick.IsHeldBy(MouseOutside))
            stick.DragTo(MouseOutside, stick.downPos + AimWay() * stick.movableRadius * .99f);
    };
    for (const engine::Press& press : engine::Input::Presses()) {
        if (press.Finger != engine::MouseFinger) continue;
        if (press.Phase == engine::PressPhase::Began && IsFree(press)) {
            stick.Press(MouseOutside, stick.originPosition);
            push(); // a click may be over within the frame
        }
        if (press.Phase == engine::PressPhase::Ended) stick.Release(MouseOutside);
        if (press.Phase == engine::PressPhase::Cancelled && stick.IsHeldBy(MouseOutside)) stick.LetGo();
    }
    push();
}

static void Update() {
    s_pointer = engine::Input::Mouse();
    Aim();
    if (engine::Input::WasPressed(engine::Key::Digit1)) Switch(1);
    if (engine::Input::WasPressed(engine::Key::Digit2)) Switch(2);
    if (engine::Input::WasPressed(engine::Key::E)) PickUp();
    if (engine::Input::WasPressed(engine::Key::R) && UIAttackControl::Instance)
        UIAttackControl::Instance->OnClickReloadBullet();
}

// The controls of the touch screen, and a desk's beside them.
static common::Connection s_advance;
static void Show() {
    UIInputControl::Show();
    s_advance.Disconnect();
    s_advance = engine::Application::Current()->OnAdvance.Add([](double) {
        if (VorlanTools::GetFrame()) Update();
    });
}
static void Hide() {
    UIInputControl::Hide();
    s_advance.Disconnect();
}
[[maybe_unused]] static const bool s_isKnown = Panels::Add(Panels::Input, &Show, &Hide);
} // namespace client::Control
