#include <algorithm>
#include <thread>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_base.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/local_command.h"
#include "client/bridge/local_input.h"
#include "client/bridge/numbers.h"
#include "client/bridge/view_tools.h"
#include "client/bridge/vorlan_tools.h"
#include "client/hud/ui_newbie_control.h"
#include "client/hud/ui_newbie_text_control.h"
#include "client/hud/ui_pick_prop_control.h"
#include "client/input/joystick.h"
#include "client/input/ui_attack_control.h"
#include "client/input/ui_move_control.h"
#include "client/net/battle_newbie_data.h"
#include "client/screens/ui_watch_control.h"
#include "client/setup/offline_battle_scene.h"
#include "client/widgets/button_ex.h"
#include "engine/app/input.h"
#include "engine/scene/scene.h"
#include "engine/ui/button.h"
#include "engine/ui/pointer.h"
#include "engine/ui/rectangle.h"
#include "lockstep/assets/map.h"
#include "lockstep/nav/navigation.h"
#include "lockstep/session/dispatcher.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "tests/client/hud/hud_test.h"
#include "tests/client/screens/random_player.h"
#include "tools/pictures/fingers.h"

namespace client {

using glm::vec2;

// Simulates a new player, who follows the texts and uses only the controls that are shown.
class Beginner {
  public:
    bool HasReadAll = false;  // has seen the introduction
    bool HasSeenRing = false; // a text has highlighted an NPC
    bool IsHasty = false;     // keeps walking for some seconds before closing a text
    bool IsTapping = true;    // closes the introduction and the demo animation
    int ReadingTime = 0;      // frames for which a text stays open
    int BottleAtRing = 0;     // content of the healing bottle when HasSeenRing was set
    void Play() {
        sim::Frame* frame = VorlanTools::GetFrame();
        const lockstep::EntityHandle self = CameraFollow::Self();
        if (!frame || !frame->Exists(self)) return;
        if (UINewbieControl* lessons = UINewbieControl::Find(); lessons && lessons->mask->IsActive()) {
            HasReadAll = true;
            if (IsTapping) return lessons->OnMaskClick();
        }
        if (UINewbieControl* lessons = UINewbieControl::Find(); IsTapping && lessons && lessons->demoNode->IsActive())
            lessons->OnDemoClick();
        if (UINewbieTextControl* box = UINewbieTextControl::Instance.Get(); box && box->Owner().IsActive()) {
            if (!HasSeenRing && box->highLight->Owner().IsActive() && IsOnMonster(box->highLight->Owner())) {
                HasSeenRing = true;
                BottleAtRing = frame->Get<sim::ReplenishBlood>(self).BloodVolume;
            }
            if (IsHasty && frame->ChallengeState() == 3 && !HasSeenRing && ++m_walkedOn < 150) {
                m_frame = frame;
                m_at = GroundOf(self);
                return Walk({m_frame->Number() / 60 % 2 ? 15 : -15, -8});
            }
            if (++m_readFrames < ReadingTime) return;
            if (box->highLightHand->IsActive())
                Tap(box->highLight->Owner());
            else if (box->continueTip->IsActive())
                box->mask->Click();
            return;
        }
        m_readFrames = 0;
        m_frame = frame;
        m_at = GroundOf(self);
        if (frame->ChallengeState() == 2) return TakeSomething();
        if (frame->ChallengeState() == 3) return Fight();
        Walk({m_at.x > 0 ? -15 : 15, -8});
    }

  private:
    vec2 GroundOf(lockstep::EntityHandle entity) const {
        const glm::vec3 at = ToScene(m_frame->Get<lockstep::Pose3D>(entity).Position);
        return {at.x, at.z};
    }
    static bool IsOnMonster(const engine::Object& ring) {
        for (auto [entity, npc] : VorlanTools::GetFrame()->All<sim::Npc>())
            if (const auto* view = EntityViewUpdaterPool::ViewOf(entity))
                if (glm::distance(engine::CanvasPosition(ring),
                                  *UIViewTools::WordToViewPoint(view->Owner().Position + glm::vec3(0, 0.7f, 0))) < 5)
                    return true;
        return false;
    }
    static void Tap(const engine::Object& ring) { // presses whatever is there
        constexpr int Thumb = 3;
        const vec2 at = engine::LocalToScreen(ring, vec2(0));
        engine::Pointers::Down(Thumb, at);
        engine::Pointers::Up(Thumb, at);
    }
    static void Push(Joystick& stick, int finger, vec2 direction) {
        if (direction == vec2(0)) return stick.Release(finger);
        if (!stick.IsHeldBy(finger)) stick.Press(finger, stick.originPosition);
        stick.DragTo(finger, stick.originPosition + direction * (stick.movableRadius - 1));
    }
    void Walk(vec2 to) const {
        if (!BattleNewbieData::IsShowMove()) return;
        std::vector<lockstep::FixedVector3> corners;
        m_frame->Map()->FindNavMesh("NavMesh")->FindPath(ToSim(glm::vec3(m_at.x, 0, m_at.y)),
                                                         ToSim(glm::vec3(to.x, 0, to.y)),
                                                         lockstep::NavRegionMask::Default(), corners, 8);
        vec2 offset = to - m_at;
        for (const auto& corner : corners)
            if (const glm::vec3 at = ToScene(corner); glm::distance(m_at, vec2(at.x, at.z)) > 0.4f) {
                offset = vec2(at.x, at.z) - m_at;
                break;
            }
        Push(*UIMoveControl::Instance->joystick, 1, glm::length(offset) > 0.1f ? glm::normalize(offset) : vec2(0));
    }
    void TakeSomething() const {
        vec2 nearest(1000);
        for (const auto& nodes : sim::FrameExtensions::AllPropNode(*m_frame))
            for (auto&& [key, node] : nodes)
                if (const vec2 at = ToScene(node.Vector2);
                    node.NodeId != 0 && glm::distance(at, m_at) < glm::distance(nearest, m_at))
                    nearest = at;
        if (glm::distance(nearest, m_at) > 0.8f) return Walk(nearest);
        Push(*UIMoveControl::Instance->joystick, 1, vec2(0));
        const auto* panel = UIPickPropControl::Find();
        if (panel && panel->pickNode->IsActive() && !UIPickPropControl::PickList.empty() && m_frame->Number() % 30 == 0)
            panel->Owner().GetBelow<UIPickItem>()->OnClick();
    }
    void Fight() {
        constexpr float Near = 5;
        constexpr int Birth = 25; // ticks until a crab is visible
        vec2 foe(1000);
        for (auto [entity, npc] : m_frame->All<sim::Npc>())
            if (const vec2 at = GroundOf(entity); glm::distance(at, m_at) < glm::distance(foe, m_at)) foe = at;
        m_foeTicks = foe.x < 500 ? m_foeTicks + 1 : 0;
        Joystick& attack = *UIAttackControl::Instance->joystick;
        const bool isNear = m_foeTicks > Birth && glm::distance(foe, m_at) < Near && BattleNewbieData::IsShowAttack();
        const bool isHeld = m_frame->Number() % 15 != 0; // some guns fire when the finger lifts
        Push(attack, 2, isNear && isHeld ? glm::normalize(foe - m_at) : vec2(0));
        if (isNear) return Push(*UIMoveControl::Instance->joystick, 1, vec2(0));
        Walk(foe.x < 500 ? foe : vec2(m_frame->Number() / 300 % 2 ? 15 : -15, -8)); // searches for an NPC
    }
    sim::Frame* m_frame = nullptr;
    vec2 m_at{0};
    int m_walkedOn = 0; // ticks
    int m_readFrames = 0;
    int m_foeTicks = 0; // since there is a crab
};

// A player who follows the lessons wins, also by touch, reading slowly without tapping the introduction and the demo,
// or after a minute of random actions; one who does nothing loses in the end. No two tips show at the same time.
TEST_F(HudTest, FollowingTheLessonsWinsTheChallenge) {
    enum { Idle, Eager, Hasty, Touching, Playful };
    constexpr int PlayfulTicks = 30 * 60;
    for (const int who : {Eager, Hasty, Touching, Playful, Idle}) {
        SCOPED_TRACE(who);
        const bool isEager = who != Idle;
        app.Frame(0);
        engine::Input::SetUsesTouch(who == Touching || who == Playful);
        OfflineBattleScene battle({.Map = "Yard", .Players = 1});
        std::optional<bool> result;
        lockstep::SimEventDispatcher::Subscribe<sim::EventOnChallengeFinish>(
            &result, [&](sim::EventOnChallengeFinish& e) { result = bool(e.Result); });
        Beginner beginner;
        beginner.IsHasty = who == Hasty;
        beginner.IsTapping = who != Touching && who != Playful;
        beginner.ReadingTime = who == Touching ? 300 : 0;
        RandomPlayer child(1);
        std::string states;
        int64_t maxTips = 0;
        for (int i = 0; i < 30 * 320 && !result; ++i) {
            app.Frame(1 / 30.);
            if (who == Playful && i < PlayfulTicks) {
                if (i % 10 == 0) child.Act();
                if (i + 1 == PlayfulTicks) child.LetGo();
            } else if (isEager) {
                beginner.Play();
            }
            if (const UINewbieControl* lessons = UINewbieControl::Find())
                maxTips = std::max(maxTips, std::ranges::count_if(lessons->tipsNode->Children(), &Object::IsActive));
            const sim::Frame* frame = VorlanTools::GetFrame();
            const std::string state = std::to_string(frame ? frame->ChallengeState() : 0);
            if (!states.ends_with(state)) states += state + "@" + std::to_string(i / 30) + " " + state;
        }
        lockstep::SimEventDispatcher::UnsubscribeAll(&result);
        ASSERT_TRUE(result) << states;
        EXPECT_EQ(*result, isEager) << states;
        EXPECT_EQ(maxTips, 1) << states;
        if (who != Playful) { // the random actions may have closed the texts
            EXPECT_EQ(beginner.HasReadAll, isEager);
            EXPECT_EQ(beginner.HasSeenRing, isEager);
            EXPECT_EQ(beginner.BottleAtRing > 0, isEager);
        }
        const UINewbieControl* lessons = UINewbieControl::Find();
        ASSERT_TRUE(lessons);
        for (int i = 0; i < 200 && !lessons->finishNode->IsActive(); ++i) { // the client may wait for the server first
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
            app.Frame(0.001);
        }
        EXPECT_TRUE(lessons->finishNode->IsActive());
    }
    app.Frame(0);
}

// The move stick is above the introduction and below the first text. A thumb that only rests on it closes neither, a
// push closes both and walks.
TEST_F(HudTest, PushingTheStickClosesTheTextsOfALesson) {
    engine::Input::SetUsesTouch(true);
    const vec2 stick(187, 562);
    tools::Touch(SDL_FINGERDOWN, 1, stick); // while the battle loads
    OfflineBattleScene battle({.Map = "Yard", .Players = 1});
    const auto play = [this](int frames) {
        for (int i = 0; i < frames; ++i) app.Frame(1 / 30.);
    };
    play(300);
    const engine::Object& introduction = *UINewbieControl::Find()->mask;
    const engine::Object& text = UINewbieTextControl::Instance->Owner();
    EXPECT_TRUE(introduction.IsActive());
    tools::Touch(SDL_FINGERMOTION, 1, stick + vec2(60, 0));
    play(4);
    EXPECT_FALSE(introduction.IsActive());
    tools::Touch(SDL_FINGERUP, 1, stick);

    play(2);
    tools::Touch(SDL_FINGERDOWN, 1, stick);
    play(60);
    EXPECT_TRUE(text.IsActive());
    tools::Touch(SDL_FINGERMOTION, 1, stick + vec2(60, 0));
    play(4);
    EXPECT_FALSE(text.IsActive());
    EXPECT_EQ(LocalInput::GetMoveAxis(CameraFollow::GetEntityInput(true)), vec2(1, 0));
    tools::Touch(SDL_FINGERUP, 1, stick);
    app.Frame(0);
}

// A player who dies in a lesson respawns and continues; one who surrenders loses at once.
TEST_F(HudTest, OnlySurrenderEndsTheChallenge) {
    for (const bool givesUp : {false, true}) {
        SCOPED_TRACE(givesUp);
        app.Frame(0);
        OfflineBattleScene battle({.Map = "Yard", .Players = 1});
        std::optional<bool> result;
        lockstep::SimEventDispatcher::Subscribe<sim::EventOnChallengeFinish>(
            &result, [&](sim::EventOnChallengeFinish& e) { result = bool(e.Result); });
        auto play = [&](int seconds) {
            for (int i = 0; i < 30 * seconds && !result; ++i) app.Frame(1 / 30.);
        };
        play(10);
        sim::Frame& frame = *VorlanTools::GetFrameVerified();
        const lockstep::EntityHandle self = CameraFollow::Self();
        const sim::Damageable& body = frame.Get<sim::Damageable>(self);
        if (givesUp)
            LocalCommand::SendCommandSurrender();
        else
            sim::CombatUtils::ReceiveDamage(
                frame, self, {sim::HarmSource::Poison, body.Health + body.ReplyHealth, false, {}, self}, 0, 0, true);
        const auto& steps = UINewbieControl::Find()->progressRect;
        EXPECT_TRUE(steps->IsActive());
        play(1);
        EXPECT_EQ(frame.Get<sim::CombatFsm>(self).State, sim::CombatState::Death);
        EXPECT_FALSE(steps->IsActive());
        EXPECT_TRUE(UIWatchControl::IsShow);
        EXPECT_FALSE(UIWatchControl::Find()->outNode->IsActive()) << "a press on its lobby button would end the lesson";
        play(5);
        EXPECT_EQ(steps->IsActive(), !givesUp);
        EXPECT_EQ(result.has_value(), givesUp);
        EXPECT_FALSE(result.value_or(false));
        EXPECT_EQ(frame.Get<sim::CombatFsm>(self).State == sim::CombatState::Death, givesUp);
        lockstep::SimEventDispatcher::UnsubscribeAll(&result);
    }
    app.Frame(0);
}

} // namespace client
