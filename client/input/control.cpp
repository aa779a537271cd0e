#include "client/input/control.h"

#include "client/bridge/battle.h"
#include "client/bridge/numbers.h"
#include "client/input/local_input.h"
#include "client/views/camera_follow.h"
#include "client/views/entity_view_pool.h"
#include "engine/app/input.h"
#include "lockstep/math/text.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/network.h"
#include "lockstep/session/runner.h"
#include "sim/actors/prop_node_utils.h"
#include "sim/combat/combat_fsm_pick.h"
#include "sim/model/commands.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/weapon_config.h"

namespace client::Control {
using namespace lockstep;

static glm::vec2 s_pointer{0.5f};
static bool s_fire;

glm::vec2 Pointer(const engine::Canvas& canvas) { return canvas.ToCanvas(s_pointer); }

// From the character to where the mouse points, at the height of its gun.
glm::vec2 AimWay() {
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
const char* Reachable() {
    static const char* const guns[] = {"Pistol", "Shotgun", "Rifle", "Submachine gun", "Long rifle"};
    int kind = Nearest().Id / 1000;
    return kind >= 12 && kind <= 16 ? guns[kind - 12] : kind == 32 ? "Healing brew" : kind ? "Supplies" : nullptr;
}

static void Switch(int slot) {
    // The simulation takes a second press as "put it away", and fists have no slot in the display.
    const auto* hands = Battle::Frame().TryGet<sim::WeaponContainer>(Battle::Own());
    if (!hands || hands->CurIndex == slot) return;
    sim::CommandSwitch change;
    change.Index = slot;
    SessionRunner::Default()->Game()->SendCommand(change);
}
static void PickUp() {
    Prop prop = Nearest();
    if (!prop.Node) return;
    sim::CommandPickProp pick;
    pick.NodeId = prop.Node, pick.InstId = prop.Inst;
    SessionRunner::Default()->Game()->SendCommand(pick);
}

// Keys and mouse as the sticks that the simulation knows.
static void Steer() {
    auto axis = [](engine::Key back, engine::Key ahead) {
        return float(int(engine::Input::IsHeld(ahead)) - int(engine::Input::IsHeld(back)));
    };
    const int slot = CameraFollow::GetEntityInput(true);
    const glm::vec2 aim = s_fire ? AimWay() : glm::vec2(0);
    LocalInput::SetMoveAxis(slot, axis(engine::Key::A, engine::Key::D), axis(engine::Key::S, engine::Key::W));
    LocalInput::SetAttackAxis(slot, aim.x, aim.y);
    LocalInput::SetAttackIsDown(slot, s_fire);
    // The camera looks a little ahead to where the mouse points.
    if (CameraFollow* camera = CameraFollow::Instance.Get())
        camera->extraOffset = {(s_pointer.x - .5f) * 4.5f, 0, (.5f - s_pointer.y) * 3.5f};
}

void Update() {
    s_pointer = engine::Input::Mouse();
    for (const engine::Press& press : engine::Input::Presses()) {
        if (press.Finger != engine::MouseFinger) continue;
        if (press.Phase == engine::PressPhase::Began)
            s_fire = !press.Taken;
        else if (press.Phase != engine::PressPhase::Moved)
            s_fire = false;
    }
    Steer();
    if (engine::Input::WasPressed(engine::Key::Digit1)) Switch(1);
    if (engine::Input::WasPressed(engine::Key::Digit2)) Switch(2);
    if (engine::Input::WasPressed(engine::Key::E)) PickUp();
    if (engine::Input::WasPressed(engine::Key::R)) {
        sim::CommandReload reload;
        SessionRunner::Default()->Game()->SendCommand(reload);
    }
}

// Shotgun and long rifle fire when the stick is let go; a mouse button should fire when it is pressed.
static void FireSingle(InputPollCallback& poll) {
    const auto* hands = Battle::Frame().TryGet<sim::WeaponContainer>(Battle::Own());
    if (!s_fire || !hands || poll.Player.Index() != CameraFollow::GetEntityInput(true)) return;
    const sim::WeaponInst& gun = sim::WeaponUtils::Weapon(*hands);
    if (!gun.WeaponId || sim::WeaponConfig::GetData(gun.WeaponId).OptType != sim::WeaponOptType::Single) return;
    if (FixedNum(poll.Frame - hands->LastAttackTick) <= gun.AttackInterval || poll.Frame % 4 != 0) return;
    sim::CommandAttack attack;
    attack.Direction = ToSim(AimWay());
    poll.Game.SendCommand(attack);
}

void Start() {
    LocalInput::Show();
    SimEventDispatcher::Subscribe<InputPollCallback>(&s_fire, FireSingle);
}
void Stop() {
    SimEventDispatcher::UnsubscribeAll(&s_fire);
    LocalInput::Hide();
}
} // namespace client::Control
