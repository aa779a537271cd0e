#include <SDL.h>
#include <gtest/gtest.h>

#include <unordered_map>

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_input.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/input/battle_indicator.h"
#include "client/input/simple_joysticks.h"
#include "client/input/ui_attack_control.h"
#include "client/input/ui_input_control.h"
#include "client/input/ui_move_control.h"
#include "client/setup/offline_battle_scene.h"
#include "common/content.h"
#include "engine/app/application.h"
#include "engine/scene/object.h"
#include "engine/ui/rectangle.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "tests/content_folder.h"
#include "tools/pictures/fingers.h"

namespace client {
using glm::vec2;

// A joystick with radius 100 and a cancel zone. `Told` records its events.
class Stick : public testing::Test {
  protected:
    Stick() : m_object("Stick"), m_stick(m_object.Add<Joystick>()) {
        m_stick.movableRadius = 100;
        m_stick.moveThreshold = 10;
        m_stick.cancelPoint = {0, 200};
        m_stick.onTouchBegin.Add([this](vec2, vec2) { Told += "begin "; });
        m_stick.onTouchMove.Add([this](vec2 thumb, vec2 axis, bool, bool) {
            Told += "move ";
            Thumb = thumb;
            Axis = axis;
        });
        m_stick.onTouchEnd.Add([this](vec2, vec2 axis, bool off) {
            Told += off ? "off " : "end ";
            Axis = axis;
        });
        m_stick.onClick.Add([this](vec2, vec2 axis, bool off) {
            Told += off ? "off " : "click ";
            Axis = axis;
        });
    }
    engine::Object m_object;
    Joystick& m_stick;
    std::string Told;
    vec2 Thumb{0}, Axis{0};
};

TEST_F(Stick, TellsDragsAndClicksApart) {
    m_stick.Press(0, {0, 0});
    m_stick.DragTo(0, {8, 0});
    m_stick.Release(0);
    EXPECT_EQ(Told, "begin click ");
    EXPECT_EQ(Axis, vec2(0));

    Told.clear();
    m_stick.Press(0, {0, 0});
    m_stick.DragTo(0, {50, 0});
    EXPECT_EQ(Axis, vec2(.5f, 0));
    m_stick.Press(1, {30, 0}); // other fingers are ignored
    m_stick.DragTo(1, {-50, 0});
    m_stick.Release(1);
    m_stick.DragTo(0, {300, 0});
    EXPECT_EQ(Axis, vec2(1, 0));
    EXPECT_EQ(Thumb, vec2(100, 0));
    m_stick.DragTo(0, {0, 190}); // into the cancel zone
    m_stick.Release(0);
    EXPECT_EQ(Told, "begin move move move off ");

    Told.clear();
    m_stick.limitDrag = true;
    m_stick.Press(0, {0, 0});
    m_stick.DragTo(0, {300, 0});
    m_stick.Release(0);
    EXPECT_EQ(Told, "begin move click ");

    Told.clear();
    m_stick.limitDrag = false;
    m_stick.openDragOut = true;
    m_stick.Press(0, {0, 0});
    m_stick.DragTo(0, {250, 0});
    EXPECT_EQ(m_stick.downPos, vec2(150, 0));
    EXPECT_EQ(Axis, vec2(1, 0));
    m_stick.Cancel();
    m_stick.Release(0);
    EXPECT_EQ(Told, "begin move ") << "a cancelled press ends without a shot";
}

TEST(SimpleJoysticks, KeepTheirLayoutPosition) {
    engine::Object& stick = engine::NewObject("Stick");
    stick.Rect = std::make_unique<engine::Rect>();
    stick.SetActive(false);
    engine::Object& base = engine::NewObject("Base", &stick);
    base.Rect = std::make_unique<engine::Rect>();
    base.Rect->Position = {30, 40};
    auto& movable = stick.Add<MovableJoystick>();
    movable.background = &base;
    stick.SetActive(true);
    EXPECT_EQ(engine::LocalPosition(base), vec2(30, 40));
    stick.Destroy();
}

// Sends touch events to a running battle.
class Controls : public testing::Test {
  protected:
    static void SetUpTestSuite() { common::SetContentFolder(SourceContentFolder); }
    Controls() : Battle(new OfflineBattleScene({.Players = 8})) {
        while (VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming) App.Frame(1 / 30.);
    }
    ~Controls() override {
        Battle.reset();
        App.Frame(1 / 30.); // destroyed objects are deleted at the end of a frame
    }
    void Finger(uint32_t what, int id, vec2 at) {
        tools::Touch(what, id, at);
        App.Frame(1 / 30.);
    }
    void Play(int frames) {
        for (int i = 0; i < frames; ++i) App.Frame(1 / 30.);
    }
    static vec2 Place() {
        return ToScene(
            client::VorlanTools::GetFrame()->Get<lockstep::Pose3D>(client::CameraFollow::Self()).Position.XZ());
    }
    static int Bullets() {
        return sim::WeaponUtils::Weapon(*client::VorlanTools::GetFrame(), client::CameraFollow::Self()).BulletNum;
    }
    engine::Application App{{.Headless = true}};
    std::unique_ptr<OfflineBattleScene> Battle;
    static constexpr vec2 Move{187, 562}, Attack{1136, 580};
};

TEST_F(Controls, MoveAndAttackAtTheSameTime) {
    const int slot = CameraFollow::GetEntityInput(true);
    const vec2 from = Place();
    Finger(SDL_FINGERDOWN, 1, Move);
    Finger(SDL_FINGERMOTION, 1, Move + vec2(40, 0));
    EXPECT_EQ(LocalInput::GetMoveAxis(slot), vec2(1, 0)) << "always at full speed";
    Finger(SDL_FINGERDOWN, 2, Attack);
    Finger(SDL_FINGERMOTION, 2, Attack + vec2(0, -80));
    const int bullets = Bullets();
    Play(20);
    EXPECT_EQ(LocalInput::GetMoveAxis(slot), vec2(1, 0));
    EXPECT_NEAR(LocalInput::GetAttackAxis(slot).y, 1, .01f);
    EXPECT_EQ(LocalInput::GetCurInputType(slot), sim::InputType::Attack);
    EXPECT_LT(Bullets(), bullets);
    EXPECT_NE(Place(), from);

    // Hidden controls release their input, as when a phone call comes in.
    UIInputControl::Hide();
    Play(1);
    EXPECT_EQ(LocalInput::GetMoveAxis(slot), vec2(0));
    EXPECT_EQ(LocalInput::GetCurInputType(slot), sim::InputType::Invalid);
    UIInputControl::Show();
    Finger(SDL_FINGERUP, 1, Move);
    Finger(SDL_FINGERUP, 2, Attack);
    Play(20);
    EXPECT_EQ(LocalInput::GetMoveAxis(slot), vec2(0));
    const int left = Bullets();
    const vec2 stands = Place();
    Play(15);
    EXPECT_GE(Bullets(), left);
    EXPECT_LT(glm::distance(Place(), stands), .01f);
}

TEST_F(Controls, AbilitiesAndPropsAreAimedAndCancelled) {
    constexpr vec2 Ability{990, 624}, Prop{1022, 512}, CallOff{1136, 345};
    const sim::Frame& frame = *client::VorlanTools::GetFrame();
    const lockstep::EntityHandle own = client::CameraFollow::Self();
    auto push = [this](vec2 stick, vec2 to) {
        Finger(SDL_FINGERDOWN, 2, stick);
        Finger(SDL_FINGERMOTION, 2, stick + (to - stick) / 2.f);
        Finger(SDL_FINGERMOTION, 2, to);
        Play(2);
        Finger(SDL_FINGERUP, 2, to);
        Play(10);
    };
    const int props = frame.Get<sim::Knapsack>(own).TacVal;
    push(Prop, CallOff);
    push(Ability, CallOff);
    EXPECT_EQ(frame.Get<sim::Knapsack>(own).TacVal, props);
    EXPECT_EQ(frame.Get<sim::AbilityContainer>(own).StartTick, 0);
    push(Prop, Prop + vec2(40, 30));
    Play(60);
    EXPECT_EQ(frame.Get<sim::Knapsack>(own).TacVal, props - 1);
    push(Ability, Ability + vec2(40, 30));
    EXPECT_GT(frame.Get<sim::AbilityContainer>(own).StartTick, 0);
}

// Shots end where the aim indicator on the ground ends.
TEST_F(Controls, ShotsMatchTheAimIndicator) {
    int shots = 0, right = 0;
    float length = 0;
    lockstep::SimEventDispatcher::Subscribe<sim::EventBulletEvent>(this, [&](sim::EventBulletEvent& e) {
        if (e.IsAdd || e.Initiator != client::CameraFollow::Self() || length == 0) return;
        const vec2 from = ToScene(e.Bullet.StartPoint.XZ()), to = ToScene(e.Position.XZ());
        const bool isNamed = IIndicator::IsAimTarget(e.Other);
        right += e.Other ? isNamed : std::abs(glm::distance(from, to) - length) < .5f;
        ++shots;
    });
    for (int i = 0; i < 40; ++i) {
        const float turn = float(i) * 2.4f;
        const vec2 direction{std::cos(turn), std::sin(turn)};
        Finger(SDL_FINGERDOWN, 1, Move);
        Finger(SDL_FINGERMOTION, 1, Move + direction * 60.f);
        Play(20);
        Finger(SDL_FINGERUP, 1, Move);
        Play(10);
        Finger(SDL_FINGERDOWN, 2, Attack);
        Finger(SDL_FINGERMOTION, 2, Attack - direction * 60.f);
        for (int frame = 0; frame < 20; ++frame) {
            Play(1);
            length = frame > 3 ? BattleIndicator::Find()->rect->Length : 0;
        }
        Finger(SDL_FINGERUP, 2, Attack);
        Play(30);
        length = 0;
    }
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    EXPECT_GT(shots, 10);
    EXPECT_GE(right, shots * 9 / 10) << "of " << shots << ": due to the spread, a few pass a corner";
}

} // namespace client
