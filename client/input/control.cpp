// Mouse and keyboard on desktops operate the controls of the touch screen: the mouse fires, keys switch weapons and
// pick up items. All other keys are defined by DeskKey components.
#include <glm/geometric.hpp>
#include <optional>

#include "client/bridge/aim_assist.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/local_command.h"
#include "client/bridge/numbers.h"
#include "client/bridge/own_hero.h"
#include "client/bridge/panels.h"
#include "client/bridge/vorlan_tools.h"
#include "client/input/desk_key.h"
#include "client/input/ui_attack_control.h"
#include "client/input/ui_input_control.h"
#include "common/lifetimes.h"
#include "engine/app/application.h"
#include "engine/app/input.h"
#include "engine/render/camera.h"
#include "engine/ui/canvas.h"
#include "engine/ui/input_field.h"
#include "engine/ui/pointer.h"
#include "sim/actors/prop_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"

namespace client {

glm::vec2 VectorToMouse() {
    constexpr float GunHeight = 0.95f;
    const EntityViewBase* own = EntityViewUpdaterPool::ViewOf(CameraFollow::Self());
    if (!own || !engine::Camera::Main) return glm::vec2(0);
    const glm::vec2 mouse = engine::Input::Mouse();
    const glm::vec2 seen(mouse.x * 2 - 1, 1 - mouse.y * 2);
    const glm::mat4 toWorld = glm::inverse(engine::Camera::Main->ViewProjection());
    const glm::vec4 near = toWorld * glm::vec4(seen, -1, 1), far = toWorld * glm::vec4(seen, 1, 1);
    const glm::vec3 from = glm::vec3(near) / near.w, to = glm::vec3(far) / far.w;
    const glm::vec3 hit = glm::mix(from, to, (from.y - GunHeight) / (from.y - to.y));
    return {hit.x - own->Owner().Position.x, hit.z - own->Owner().Position.z};
}

namespace Control {

constexpr int MouseOutside = -3; // pointer id of the mouse outside the UI

// --- The mouse holds the attack stick and pushes it in the direction that the mouse points to.

static void PushToMouse(Joystick& stick) {
    constexpr float OnHimself = 0.05f, NearlyAll = 0.99f; // NearlyAll: beyond the radius the stick's base would follow
    const glm::vec2 offset = VectorToMouse();
    if (!stick.IsHeldBy(MouseOutside)) return;
    const glm::vec2 push = glm::length(offset) < OnHimself ? glm::vec2(0) : glm::normalize(offset);
    stick.DragTo(MouseOutside, stick.downPos + push * stick.movableRadius * NearlyAll);
}

// Whether a click on a control is meant for an enemy behind it: mouse players press the control by its key.
static bool IsForFoe(const engine::Press& press) {
    constexpr float Body = 1.5f; // units
    const glm::vec2 at =
        glm::vec2(press.At.x, 1 - press.At.y) * glm::vec2(engine::Screen::Width(), engine::Screen::Height());
    const engine::Object* control = engine::Pointers::At(at);
    if (!control || !control->GetAbove<UIInputControl>()) return false;
    const glm::vec2 offset = VectorToMouse();
    lockstep::EntityHandle foe;
    AimAssist::GetNearestInCamera3(offset, 2 * Body, glm::length(offset) + Body, foe);
    sim::Frame& frame = *VorlanTools::GetFrameVerified();
    const auto *own = frame.TryGet<lockstep::Pose3D>(CameraFollow::Self()), *pose = frame.TryGet<lockstep::Pose3D>(foe);
    return own && pose && glm::distance(ToScene((pose->Position - own->Position).XZ()), offset) < Body;
}

static void Aim() {
    UIAttackControl* control = UIAttackControl::Instance.Get();
    const bool isAble = control && control->joystick && control->joystick->IsLive();
    // Outside the window, a shot could close it or click on another one. Open pages free the mouse.
    engine::Input::KeepMouse(isAble && !engine::Pointers::At({1, 1}));
    if (!isAble) return;
    Joystick& stick = *control->joystick;
    for (const engine::Press& press : engine::Input::Presses()) {
        if (press.Finger != engine::MouseFinger) continue;
        const bool begins = press.Phase == engine::PressPhase::Began;
        const bool passes = begins && press.Taken && IsForFoe(press);
        if (passes) engine::Pointers::Cancel(engine::Pointer::Mouse);
        if (begins && (!press.Taken || passes)) {
            stick.Press(MouseOutside, stick.originPosition);
            PushToMouse(stick); // a click may begin and end within this frame
        }
        if (press.Phase == engine::PressPhase::Ended) stick.Release(MouseOutside);
        if (press.Phase == engine::PressPhase::Cancelled && stick.IsHeldBy(MouseOutside)) stick.Cancel();
    }
    PushToMouse(stick);
}

// --- Keys

// Picks up the first item within reach, even while the character runs and the list of items is hidden.
static void PickUp() {
    sim::Frame& frame = *VorlanTools::GetFrameVerified();
    std::vector<sim::AutoPickPropData> inReach;
    if (frame.GameStatus() != sim::GameStatus::Gaming || !frame.Exists(CameraFollow::Self())) return;
    sim::PropUtils::CheckPickProp(frame, CameraFollow::Self(), inReach, nullptr);
    if (!inReach.empty()) LocalCommand::SendQuickPickCommand(inReach[0].NodeId, inReach[0].InstId);
}

static void Update() {
    using engine::Input::WasPressed, engine::Key;
    Aim();
    DeskKey::Step();
    if (engine::Keyboard::Focus()) return; // the player is typing
    if (WasPressed(Key::Digit1)) OwnHero::SwitchToSlot(1);
    if (WasPressed(Key::Digit2)) OwnHero::SwitchToSlot(2);
    if (WasPressed(Key::E)) PickUp();
}

// --- Showing and hiding the touch controls, with mouse and keys

// The panel is shown again whenever the hero's state changes. The handler is kept, as a new one would miss the presses
// of the current frame.
static auto& s_advance = common::PerGame<std::optional<common::Connection>>();
static void Show() {
    UIInputControl::Show();
    if (s_advance) return;
    s_advance = engine::Application::Current()->OnAdvance.Add([](double) {
        if (VorlanTools::GetFrameVerified()) Update();
    });
}
static void Hide() {
    UIInputControl::Hide();
    if (s_advance) s_advance->Disconnect();
    s_advance.reset();
    engine::Input::KeepMouse(false);
}
[[maybe_unused]] static const bool s_isKnown = Panels::Add(Panels::Input, &Show, &Hide);

} // namespace Control
} // namespace client
