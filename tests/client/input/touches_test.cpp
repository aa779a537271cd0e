#include <SDL.h>

#include "client/bridge/local_command.h"
#include "client/bridge/local_input.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/framework/logger_manager.h"
#include "client/hud/ui_map.h"
#include "client/input/desk_key.h"
#include "client/input/joystick.h"
#include "client/input/ui_attack_control.h"
#include "client/views/player_model.h"
#include "client/views/player_view.h"
#include "common/log.h"
#include "engine/animation/animator.h"
#include "engine/app/input.h"
#include "engine/app/settings.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "engine/ui/button.h"
#include "engine/ui/canvas.h"
#include "engine/ui/layout.h"
#include "engine/ui/rectangle.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/combat/filter_system.h"
#include "sim/commands/attack.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/casting.h"
#include "sim/model/components.h"
#include "sim/tables/interaction_config.h"
#include "sim/tables/npc_config.h"
#include "tests/client/hud/hud_test.h"
#include "tools/pictures/fingers.h"

// Tests the controls in a battle by touch, mouse and keyboard events of the window.
namespace client {
using glm::vec2;

struct RecordedTouch {
    int Frames; // to wait before it
    uint32_t What;
    int Finger;
    const char* On; // name of the control
    vec2 Off{0};    // from the control's centre, in pixels of a 1280 pixels wide screen, y down
};
constexpr uint32_t Down = SDL_FINGERDOWN, Drag = SDL_FINGERMOTION, Up = SDL_FINGERUP;

class Touches : public BattleTest {
  protected:
    void SetUp() override {
        engine::Settings::Clear(); // a new player, to whom hints are shown
        engine::Input::SetUsesTouch(true);
        BattleTest::SetUp();
        slot = CameraFollow::GetEntityInput(true);
        for (auto [entity, agent] : Frame().All<sim::AIAgent>())
            if (entity != self) agent->AIType = sim::AvatarAIType::Training; // bots don't attack
        common::SimLog::Init(
            [this](std::string_view line) {
                const size_t at = line.find("Send ");
                if (at != line.npos) sent += std::string(line.substr(at, line.find_first_of(":_", at) - at)) + "\n";
            },
            {}, {}, {});
        LoggerManager::SetIsLogOpen(true);
    }
    void TearDown() override {
        LoggerManager::SetIsLogOpen(false);
        common::SimLog::Reset();
        BattleTest::TearDown();
    }
    static vec2 PlaceOf(const RecordedTouch& touch) {
        const engine::Object* part = engine::Scene::Find("InputNode")->FindBelow(touch.On);
        if (!part) part = engine::Scene::Find(touch.On);
        EXPECT_TRUE(part) << touch.On;
        if (!part) return {};
        const engine::Box2 box = engine::BoxOf(*part);
        const vec2 at = engine::LocalToScreen(*part, (box.Min + box.Max) / 2.f);
        return vec2(at.x, float(engine::Screen::Height()) - at.y) * (1280.f / float(engine::Screen::Width())) +
               touch.Off;
    }
    void Replay(std::initializer_list<RecordedTouch> touches) {
        for (const RecordedTouch& touch : touches) {
            Play(touch.Frames);
            tools::Touch(touch.What, touch.Finger, PlaceOf(touch));
        }
        Play(2);
    }
    void Hold(const char* stick) { // drags this stick and the move stick, and keeps both fingers down
        Replay({{0, Down, 1, "Move"},
                {1, Drag, 1, "Move", {30, 5}},
                {1, Drag, 1, "Move", {60, 5}},
                {1, Down, 2, stick},
                {1, Drag, 2, stick, {0, -30}},
                {1, Drag, 2, stick, {0, -60}}});
        EXPECT_NE(LocalInput::GetMoveAxis(slot), vec2(0)) << stick;
        EXPECT_NE(LocalInput::GetCurInputType(slot), sim::InputType::Invalid) << stick;
        Sent();
    }
    void Mouse(uint32_t what, vec2 at, int frames = 2, double seconds = 1 / 30., uint32_t device = 0) {
        SDL_Event event{};
        event.type = what;
        event.button.which = device;
        if (what == SDL_MOUSEMOTION) {
            event.motion.x = int(at.x);
            event.motion.y = int(at.y);
        } else {
            event.button.button = SDL_BUTTON_LEFT;
            event.button.state = what == SDL_MOUSEBUTTONDOWN ? SDL_PRESSED : SDL_RELEASED;
            event.button.x = int(at.x);
            event.button.y = int(at.y);
        }
        SDL_PushEvent(&event);
        for (int i = 0; i < frames; ++i) app.Frame(seconds);
    }
    void TapKey(SDL_Scancode code) {
        SDL_Event key{};
        key.key.keysym.scancode = code;
        for (const uint32_t what : {SDL_KEYDOWN, SDL_KEYUP}) {
            key.type = what;
            SDL_PushEvent(&key);
            Play(4);
        }
    }
    std::string Sent() { return std::exchange(sent, {}); }
    void ExpectAtRest(const char* when) {
        EXPECT_EQ(LocalInput::GetMoveAxis(slot), vec2(0)) << when;
        EXPECT_EQ(LocalInput::GetCurInputType(slot), sim::InputType::Invalid) << when;
    }
    int slot = -1;
    std::string sent;
};

TEST_F(Touches, ControlsMoveShootReloadThrowAndHeal) {
    auto& hands = Frame().Get<sim::WeaponContainer>(self);
    const auto& bag = Frame().Get<sim::Knapsack>(self);
    const auto place = [this] { return ToScene(Frame().Get<lockstep::Pose3D>(self).Position.XZ()); };

    // One thumb moves the hero, the other shoots.
    vec2 from = place();
    const int bullets = sim::WeaponUtils::Weapon(hands).BulletNum;
    Replay({{0, Down, 1, "Move"},
            {1, Drag, 1, "Move", {30, 5}},
            {1, Drag, 1, "Move", {60, 5}},
            {5, Down, 2, "AttackStick"},
            {1, Drag, 2, "AttackStick", {0, -40}},
            {1, Drag, 2, "AttackStick", {0, -80}},
            {20, Drag, 1, "Move", {10, -60}}});
    EXPECT_NEAR(glm::length(LocalInput::GetMoveAxis(slot)), 1, .001f);
    EXPECT_EQ(LocalInput::GetCurInputType(slot), sim::InputType::Attack);
    EXPECT_GT(LocalInput::GetAttackAxis(slot).y, .9f);
    Replay({{5, Up, 2, "AttackStick"}, {0, Up, 1, "Move"}});
    ExpectAtRest("both thumbs are up");
    EXPECT_GT(glm::distance(place(), from), 1);
    EXPECT_LT(sim::WeaponUtils::Weapon(hands).BulletNum, bullets);
    EXPECT_EQ(Sent(), "") << "firing continuously is input, not a command";

    // A tap shorter than a tick fires once, also if a frame without a tick follows.
    Play(60);
    const int left = sim::WeaponUtils::Weapon(hands).BulletNum;
    tools::Touch(Down, 1, PlaceOf({0, Down, 1, "AttackStick"}));
    tools::Touch(Up, 1, PlaceOf({0, Up, 1, "AttackStick"}));
    app.Frame(1 / 120.);
    Play(8);
    EXPECT_EQ(sim::WeaponUtils::Weapon(hands).BulletNum, left - 1);
    ExpectAtRest("after a tap");

    sim::WeaponUtils::Slot(hands, hands.CurIndex)->BulletNum = 3;
    Replay({{2, Down, 1, "Reload"}, {2, Up, 1, "Reload"}});
    EXPECT_EQ(Sent(), "Send reload command\n");
    Play(60);
    const int props = bag.TacVal;
    Replay({{0, Down, 1, "PropStick"},
            {1, Drag, 1, "PropStick", {30, 0}},
            {1, Drag, 1, "PropStick", {60, 10}},
            {5, Up, 1, "PropStick"}});
    EXPECT_EQ(Sent(), "Send tacticalPropUse command\n");
    Play(40);
    EXPECT_EQ(bag.TacVal, props - 1);
    Replay({{0, Down, 1, "AbilityStick"},
            {1, Drag, 1, "AbilityStick", {0, 30}},
            {1, Drag, 1, "AbilityStick", {0, 60}},
            {5, Up, 1, "AbilityStick"}});
    EXPECT_EQ(Sent(), "Send ability command\n");
    Play(40);
    EXPECT_GT(Frame().Get<sim::AbilityContainer>(self).StartTick, 0);

    auto& health = Frame().Get<sim::Damageable>(self);
    health.Health = health.MaxHealth / 3;
    Frame().Get<sim::ReplenishBlood>(self).BloodVolume = 400;
    Replay({{2, Down, 1, "BottleFace"}, {2, Up, 1, "BottleFace"}});
    EXPECT_EQ(Sent(), "Send ReplenishBlood command\n");
    Play(6);
    EXPECT_EQ(Frame().Get<sim::CombatFsm>(self).State, sim::CombatState::ReplenishBlood);
    Play(200);

    // Picks up a rifle, which is in hand at once, then switches to another gun.
    const auto at = Frame().Get<lockstep::Pose3D>(self).Position;
    sim::FrameExtensions::AddPropNode(Frame(), at.XZ(), sim::PropInst{.InstId = 9000, .PropId = 14001, .Value = 20});
    Play(30);
    if (hands.First.IsNull()) {
        Replay({{0, Down, 1, "Item0"}, {2, Up, 1, "Item0"}});
        Play(40);
    }
    EXPECT_EQ(sim::WeaponUtils::Weapon(hands).WeaponId, 14001);
    sim::KnapsackUtils::AddProp(Frame(), self, 15001, 20, 0, false);
    Play(40);
    Sent();
    const int before = hands.CurIndex;
    Replay({{2, Down, 1, "Switch"}, {2, Up, 1, "Switch"}});
    EXPECT_EQ(Sent(), "Send switch command\n");
    Play(40);
    EXPECT_NE(hands.CurIndex, before);
}

// Without a free slot a weapon isn't picked up automatically.
TEST_F(Touches, ATapPicksUpAWeapon) {
    const auto& hands = Frame().Get<sim::WeaponContainer>(self);
    for (const int gun : {14001, 15001}) sim::KnapsackUtils::AddProp(Frame(), self, gun, 20, 0, false);
    const auto at = Frame().Get<lockstep::Pose3D>(self).Position;
    sim::FrameExtensions::AddPropNode(Frame(), at.XZ(), sim::PropInst{.InstId = 9000, .PropId = 13003, .Value = 20});
    Play(60);
    ASSERT_FALSE(hands.First.IsNull() || hands.Second.IsNull());
    Replay({{0, Down, 1, "Item0"}, {2, Up, 1, "Item0"}});
    Play(60);
    EXPECT_TRUE(hands.First.WeaponId == 13003 || hands.Second.WeaponId == 13003);
}

// The heal button cancels healing while it runs, so the second press of a double tap must not count.
TEST_F(Touches, ADoubleTapDoesntCancelHealing) {
    auto& health = Frame().Get<sim::Damageable>(self);
    health.Health = health.MaxHealth / 3;
    Frame().Get<sim::ReplenishBlood>(self).BloodVolume = 400;
    Replay({{2, Down, 1, "Bottle"}, {1, Up, 1, "Bottle"}, {3, Down, 1, "Bottle"}, {1, Up, 1, "Bottle"}});
    Play(6);
    EXPECT_EQ(Frame().Get<sim::CombatFsm>(self).State, sim::CombatState::ReplenishBlood);
    EXPECT_EQ(Sent(), "Send ReplenishBlood command\n");
    Replay({{10, Down, 1, "Bottle"}, {1, Up, 1, "Bottle"}});
    EXPECT_EQ(Sent(), "Send ReplenishBlood command\n") << "a later tap cancels it";
}

// A tap aims at the nearest enemy, a drag in its own direction.
TEST_F(Touches, ATapOnFireAimsAtTheNearestEnemy) {
    const lockstep::FixedVector3 own = Frame().Get<lockstep::Pose3D>(self).Position;
    lockstep::EntityHandle foe;
    for (auto [entity, avatar] : Frame().All<sim::Avatar>())
        if (entity != self) foe = entity;
    const auto put = [&](vec2 away) {
        for (sim::Frame* frame : {VorlanTools::GetFrameVerified(), VorlanTools::GetFrame()})
            frame->Get<lockstep::Pose3D>(foe).Position = own + ToSim(glm::vec3(away.x, 0, away.y));
        Play(3);
    };
    const auto aim = [&](vec2 away, vec2 drag) {
        put(away);
        Replay(
            {{0, Down, 1, "AttackStick"}, {1, Drag, 1, "AttackStick", drag / 2.f}, {1, Drag, 1, "AttackStick", drag}});
        const vec2 direction = glm::normalize(LocalInput::GetAttackAxis(slot));
        Replay({{1, Up, 1, "AttackStick"}});
        Play(10);
        return direction;
    };
    for (const vec2 direction : {vec2(1, 0), vec2(-1, 0), vec2(0, 1)})
        EXPECT_GT(glm::dot(aim(direction * 4.f, vec2(0)), direction), 0.95f) << direction.x << " " << direction.y;
    EXPECT_GT(glm::dot(aim({4, 0}, {0, -80}), vec2(0, 1)), 0.95f) << "a drag";

    lockstep::FixedVector3 beside = own + ToSim(glm::vec3(-2, 0, 0));
    ASSERT_TRUE(sim::NpcConfig::CreateNpc(Frame(), 1, 4, 900, -1, &beside, {}, -1, 0));
    EXPECT_LT(aim({4, 0}, vec2(0)).x, -0.8f) << "the monster is nearer";

    // Guns with single shots fire when the finger is lifted. After a quick tap the hero hasn't turned yet.
    sim::KnapsackUtils::AddProp(Frame(), self, 16001, 4, 0, false);
    Play(40);
    put({0, 1});
    for (const uint32_t what : {Down, Up}) tools::Touch(what, 1, PlaceOf({0, what, 1, "AttackStick"}));
    Play(20);
    EXPECT_GT(ToScene(Frame().Get<sim::WeaponContainer>(self).LastAttackDirection).y, 0.8f);
}

// Controls show their keys while the player uses a keyboard.
TEST_F(Touches, KeysTriggerTheControlsThatShowThem) {
    const auto turn = [](uint32_t what, SDL_Scancode key) {
        SDL_Event event{};
        event.type = what;
        event.key.keysym.scancode = key;
        SDL_PushEvent(&event);
    };
    const auto press = [&](SDL_Scancode key) {
        turn(SDL_KEYDOWN, key);
        Play(4);
        turn(SDL_KEYUP, key);
        Play(4);
        return Sent();
    };
    const auto sign = [](const char* control) { return engine::Scene::Find(control)->Find("KeySign"); };
    EXPECT_FALSE(sign("Bottle"));
    auto& health = Frame().Get<sim::Damageable>(self);
    health.Health = health.MaxHealth / 3;
    Frame().Get<sim::ReplenishBlood>(self).BloodVolume = 400;
    EXPECT_EQ(press(SDL_SCANCODE_F), "Send ReplenishBlood command\n");
    ASSERT_TRUE(sign("Bottle"));
    EXPECT_TRUE(sign("Bottle")->IsActive());
    Play(200);
    EXPECT_EQ(press(SDL_SCANCODE_G), "Send tacticalPropUse command\n");
    Play(40);
    EXPECT_EQ(press(SDL_SCANCODE_Q), "Send ability command\n");
    Play(40);
    for (const bool isOpen : {true, false}) {
        press(SDL_SCANCODE_M);
        Play(30);
        EXPECT_EQ(UIMap::Instance && UIMap::Instance->IsLive(), isOpen);
    }
    Replay({{0, Down, 1, "Move"}, {2, Up, 1, "Move"}});
    EXPECT_FALSE(sign("Bottle")->IsActive()) << "hidden after a touch";
}

// At a low frame rate the first shot may come in the frame in which the button is released.
TEST_F(Touches, AShortClickEndsAtLowFrameRates) {
    Mouse(SDL_MOUSEMOTION, {900, 250});
    for (int click = 0; click < 4; ++click) {
        Mouse(SDL_MOUSEBUTTONDOWN, {900, 250}, 1, 0.12);
        EXPECT_EQ(LocalInput::GetCurInputType(slot), sim::InputType::Attack) << click;
        Mouse(SDL_MOUSEBUTTONUP, {900, 250}, 7, 0.12);
        ExpectAtRest("after a click");
    }
}

// With and without a modifier that increases the throwing range.
TEST_F(Touches, AThrowLandsWhereTheMousePoints) {
    sim::KnapsackUtils::AddProp(Frame(), self, 23001, 1, 0, false);
    for (const bool isFar : {false, true}) {
        if (isFar) sim::FilterSystem::ChangeFilter(Frame(), self, sim::FilterType::Tac, 2, true);
        Frame().Get<sim::Knapsack>(self).TacVal = 3;
        SDL_Event event{};
        event.type = SDL_MOUSEMOTION;
        event.motion.x = 790;
        event.motion.y = 330;
        SDL_PushEvent(&event);
        TapKey(SDL_SCANCODE_G);
        Play(6);
        vec2 landed(0);
        for (auto [entity, jar] : Frame().All<sim::TacticalProp>())
            landed = ToScene((jar->MarkPoint - Frame().Get<lockstep::Pose3D>(self).Position).XZ());
        EXPECT_GT(glm::length(landed), 2);
        EXPECT_LT(glm::distance(landed, VectorToMouse()), 0.3f) << isFar;
        Play(400);
    }
}

// A shot during a weapon switch is fired after it; a switch during a throw follows the throw.
TEST_F(Touches, EarlyCommandsAreBuffered) {
    for (const int gun : {14001, 16001}) sim::KnapsackUtils::AddProp(Frame(), self, gun, 4, 0, false);
    const auto& hands = Frame().Get<sim::WeaponContainer>(self);
    LocalCommand::SendSwitchCommand(-1);
    for (int i = 0; i < 60 && sim::WeaponUtils::Weapon(hands).WeaponId != 16001; ++i) Play(1);
    ASSERT_EQ(sim::WeaponUtils::Weapon(hands).WeaponId, 16001);
    Play(8);
    Replay({{0, Down, 1, "AttackStick"}, {1, Up, 1, "AttackStick"}});
    EXPECT_EQ(Frame().Get<sim::CombatFsm>(self).State, sim::CombatState::Switch);
    EXPECT_EQ(sim::WeaponUtils::Weapon(hands).BulletNum, 4);
    Play(30);
    EXPECT_EQ(sim::WeaponUtils::Weapon(hands).BulletNum, 3);
    Play(60);
    EXPECT_EQ(sim::WeaponUtils::Weapon(hands).BulletNum, 3) << "once";

    sim::KnapsackUtils::AddProp(Frame(), self, 21001, 1, 0, false);
    LocalCommand::SendTacCommand({1, 0});
    Play(3);
    EXPECT_EQ(Frame().Get<sim::CombatFsm>(self).State, sim::CombatState::Throwing);
    LocalCommand::SendSwitchCommand(0);
    Play(60);
    EXPECT_EQ(hands.CurIndex, 0) << "the selected pistol, not the next gun";

    TapKey(SDL_SCANCODE_1);
    TapKey(SDL_SCANCODE_2);
    Play(60);
    EXPECT_EQ(hands.CurIndex, 2) << "pressed while the first one was being drawn";
}

TEST_F(Touches, ABufferedShotEndsWithItsBattle) {
    Play(60);
    sim::CommandAttack::SetCache(Frame(), sim::CommandAttack());
    ASSERT_TRUE(sim::CommandAttack::HasCache(Frame(), 15));
    TearDown();
    SetUp();
    EXPECT_FALSE(sim::CommandAttack::HasCache(Frame(), 15));
}

// One object gives a costume, which a button takes off; another gives a gun to players who wait beside it.
TEST_F(Touches, InteractiveObjectsGiveACostumeAndAGun) {
    const auto standBy = [this](int machine) {
        Frame().Get<lockstep::Pose3D>(self).Position = sim::InteractionConfig::GetMachineData(machine).point;
    };
    const auto isShown = [](const char* part) {
        return engine::Scene::Find("InputNode")->FindBelow(part)->IsActiveInScene();
    };
    sim::KnapsackUtils::AddProp(Frame(), self, 14001, 20, 0, false);
    LocalCommand::SendSwitchCommand(0);
    Play(40);
    standBy(4);
    Play(60);
    ASSERT_TRUE(RoomData::GetData(self)->IsDisguise);
    EXPECT_TRUE(PlayerView::GetView(self)->Model()->personalizeNode->IsActiveInScene());
    ASSERT_TRUE(isShown("OutState"));
    LocalCommand::SendSwitchCommand(1); // from the pistol to the rifle
    Play(40);
    ASSERT_TRUE(RoomData::GetData(self)->IsDisguise);
    ASSERT_EQ(Frame().Get<sim::WeaponContainer>(self).CurIndex, 1);
    Replay({{2, Down, 1, "OutState"}, {2, Up, 1, "OutState"}});
    Play(6);
    EXPECT_FALSE(RoomData::GetData(self)->IsDisguise);
    EXPECT_FALSE(isShown("OutState"));
    constexpr int Arms = 1;
    EXPECT_NE(PlayerView::GetView(self)->PlayerAcUpdater()->animator->State(Arms).Name,
              engine::IdOfParameter("SwitchIn"))
        << "the gun was switched in the costume, so its animation doesn't play now";

    // Any damage but that of the poison takes the costume off.
    sim::StateDevSystem::AddStateDev(Frame(), self, 423, 450);
    sim::HarmInfo harm;
    harm.Val = 10;
    for (const auto source : {sim::HarmSource::Poison, sim::HarmSource::ShortWeapon}) {
        Play(6);
        EXPECT_TRUE(RoomData::GetData(self)->IsDisguise);
        harm.Source = source;
        sim::CombatUtils::DealDamage(Frame(), self, harm);
    }
    Play(6);
    EXPECT_FALSE(RoomData::GetData(self)->IsDisguise);

    const auto& hands = Frame().Get<sim::WeaponContainer>(self);
    const int own = sim::WeaponUtils::Weapon(hands).WeaponId;
    standBy(5);
    Play(60);
    const auto castings = [] { return Frame().Resolve(Frame().Global()->CastingDict).Count(); };
    EXPECT_EQ(castings(), 1);
    EXPECT_EQ(sim::WeaponUtils::Weapon(hands).WeaponId, own);
    Play(120);
    EXPECT_EQ(castings(), 0);
    EXPECT_EQ(sim::WeaponUtils::Weapon(hands).WeaponId, 16002);
    EXPECT_FALSE(isShown("Reload"));
    Play(750);
    EXPECT_EQ(sim::WeaponUtils::Weapon(hands).WeaponId, own);
}

TEST_F(Touches, AimingDoesntMarkPlayersInCostumes) {
    lockstep::EntityHandle foe;
    for (auto [entity, agent] : Frame().All<sim::AIAgent>())
        if (entity != self && !foe) foe = entity;
    const auto aim = [&] { // at the foe; returns whether they are marked as the target
        Replay({{0, Down, 1, "AttackStick"},
                {1, Drag, 1, "AttackStick", {0, -40}},
                {1, Drag, 1, "AttackStick", {0, -80}}});
        bool isMarked = false;
        for (int i = 0; i < 20; ++i) {
            Frame().Get<lockstep::Pose3D>(foe).Position =
                Frame().Get<lockstep::Pose3D>(self).Position + lockstep::FixedVector3(0, 0, 3);
            Play(1);
            isMarked |= PlayerView::GetView(foe)->m_AimTarget->IsActive();
        }
        Replay({{0, Up, 1, "AttackStick"}});
        return isMarked;
    };
    EXPECT_TRUE(aim());
    sim::KnapsackUtils::ChangePersonalizeModelIndex(Frame(), foe, "Test", false);
    Play(6);
    ASSERT_TRUE(RoomData::GetData(foe)->IsDisguise);
    EXPECT_FALSE(aim());
}

TEST_F(Touches, MeleeAttacksShowHits) {
    Frame().Get<sim::WeaponContainer>(self).Default = {};
    sim::KnapsackUtils::AddProp(Frame(), self, 11001, 0, 0, false); // fists
    Play(40);
    for (auto [entity, agent] : Frame().All<sim::AIAgent>())
        if (entity != self)
            Frame().Get<lockstep::Pose3D>(entity).Position =
                Frame().Get<lockstep::Pose3D>(self).Position + lockstep::FixedVector3(0, 0, 1);
    Replay({{0, Down, 1, "AttackStick"}, {1, Drag, 1, "AttackStick", {0, -40}}, {1, Drag, 1, "AttackStick", {0, -80}}});
    Play(20);
    EXPECT_TRUE(engine::Scene::Find("InputNode")->FindBelow("Hits")->IsActiveInScene());
    Replay({{0, Up, 1, "AttackStick"}});
}

// After an interrupted drag all input ends, and no command is sent.
TEST_F(Touches, AnInterruptedDragReleasesTheSticks) {
    auto lift = [this] { Replay({{1, Up, 1, "Move"}, {0, Up, 2, "Move"}}); };
    for (const char* stick : {"AttackStick", "PropStick", "AbilityStick"}) {
        Hold(stick);
        SDL_Event event{};
        event.type = SDL_WINDOWEVENT;
        event.window.event = SDL_WINDOWEVENT_FOCUS_LOST;
        SDL_PushEvent(&event);
        Play(2);
        ExpectAtRest("the window has lost the focus");
        lift();
        EXPECT_EQ(Sent(), "") << stick;

        Hold(stick);
        event = {};
        event.type = SDL_APP_WILLENTERBACKGROUND;
        SDL_PushEvent(&event);
        Play(1);
        event.type = SDL_APP_DIDENTERFOREGROUND;
        SDL_PushEvent(&event);
        Play(2);
        ExpectAtRest("a call has come in");
        lift();
        EXPECT_EQ(Sent(), "") << stick;

        Hold(stick);
        tools::Touch(Up, 2, PlaceOf({0, Up, 2, stick})); // SDL reports the interrupted touch like this
        event.type = SDL_APP_WILLENTERBACKGROUND;
        SDL_PushEvent(&event);
        Play(2);
        ExpectAtRest("a call has come in, after a finger was reported as lifted");
        lift();
        EXPECT_EQ(Sent(), "") << stick;

        Play(30);
    }
    // A panel opens under the fingers, so they are lifted over it.
    Hold("AttackStick");
    Replay({{1, Down, 3, "Bag"}, {1, Up, 3, "Bag"}, {10, Up, 1, "Move"}, {0, Up, 2, "AttackStick"}});
    ExpectAtRest("the bag is open");
}

// Thumbs that stay on the sticks steer and fire again after the respawn.
TEST_F(Touches, RestingThumbsGoOnAfterARespawn) {
    Replay({{0, Down, 1, "Move"}, {1, Drag, 1, "Move", {60, 0}}, {0, Down, 2, "AttackStick"}});
    const vec2 before = LocalInput::GetMoveAxis(slot);
    EXPECT_NE(before, vec2(0));
    sim::CombatState& state = Frame().Get<sim::CombatFsm>(self).State;
    const sim::CombatState lives = std::exchange(state, sim::CombatState::Death);
    for (int i = 0; i < 3; ++i) app.Frame(1e-4); // too short for a tick, which would reset the state
    ExpectAtRest("the sticks are hidden");
    state = lives;
    Play(3);
    EXPECT_EQ(LocalInput::GetMoveAxis(slot), before);
    EXPECT_EQ(LocalInput::GetCurInputType(slot), sim::InputType::Attack);
    Replay({{0, Drag, 1, "Move", {0, 60}}});
    EXPECT_NE(LocalInput::GetMoveAxis(slot), before);
    Replay({{0, Up, 1, "Move"}, {0, Up, 2, "AttackStick"}});
    ExpectAtRest("the thumbs are lifted");
}

// The thumb touches the screen while the battle still loads.
TEST_F(Touches, AThumbThatWasDownBeforeTheStickAppearedSteers) {
    engine::Object& page =
        engine::ReadTemplate(R"({"Rect": ["Fill", 0, 0, 0, 0], "Image": {"raycastTarget": true}})", "");
    page.SetParent(engine::Scene::Find("InputNode")->Parent());
    Replay({{1, Down, 1, "Move", {20, 20}}, {1, Drag, 1, "Move", {60, 20}}});
    ExpectAtRest("a page covers the stick");
    page.Destroy();
    Play(3);
    EXPECT_GT(LocalInput::GetMoveAxis(slot).x, 0.9f) << "the push counts from where the thumb was put down";
    Replay({{0, Drag, 1, "Move", {0, 20}}});
    EXPECT_LT(LocalInput::GetMoveAxis(slot).x, -0.9f);
    Replay({{0, Up, 1, "Move"}});
    ExpectAtRest("the thumb is lifted");
    Replay({{1, Down, 1, "Move", {-60, 0}}, {9, Down, 2, "Move"}, {1, Drag, 2, "Move", {60, 0}}});
    EXPECT_GT(LocalInput::GetMoveAxis(slot).x, 0.9f) << "a resting touch at the edge doesn't block the stick";
    Replay({{0, Drag, 1, "Move", {-90, 0}}, {0, Up, 1, "Move"}});
    EXPECT_GT(LocalInput::GetMoveAxis(slot).x, 0.9f) << "nor does lifting it release the stick";
    Replay({{0, Up, 2, "Move"}});
    ExpectAtRest("the second thumb is lifted");
    Replay({{1, Down, 1, "Move"}, {9, Down, 2, "Move", {-60, 0}}, {1, Up, 2, "Move"}, {1, Drag, 1, "Move", {60, 0}}});
    EXPECT_GT(LocalInput::GetMoveAxis(slot).x, 0.9f)
        << "a touch beside a resting thumb doesn't take the stick for good";
    Replay({{0, Up, 1, "Move"}});
}

// Until three seconds before the fight a map covers the battle.
TEST_F(HudTest, HeroesMoveOnlyOnceTheyAreVisible) {
    OfflineBattleScene battle({.Players = 2});
    SDL_Event key{};
    key.key.keysym.scancode = SDL_SCANCODE_D;
    key.type = SDL_KEYDOWN;
    SDL_PushEvent(&key);
    int frames = 0;
    while (VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming) {
        app.Frame(1 / 30.);
        const int slot = CameraFollow::GetEntityInput(true);
        frames += slot >= 0 && LocalInput::GetMoveAxis(slot) != vec2(0);
    }
    key.type = SDL_KEYUP;
    SDL_PushEvent(&key);
    EXPECT_NEAR(frames, 90, 5);
}

// A finger that touches the screen before the sticks appear there.
TEST_F(HudTest, ThumbsPutDownBeforeTheFightSteerAndFire) {
    engine::Input::SetUsesTouch(true);
    const vec2 walks(187, 562), fires(1136, 580);
    for (const sim::GameStatus when : {sim::GameStatus::Waiting, sim::GameStatus::BanInteracting}) {
        OfflineBattleScene battle({.Players = 2});
        const auto play = [&](int frames) {
            for (int i = 0; i < frames; ++i) app.Frame(1 / 30.);
        };
        while (VorlanTools::GetFrame()->GameStatus() != when) play(1);
        play(30);
        tools::Touch(Down, 1, walks);
        tools::Touch(Down, 2, fires);
        while (VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming) play(1);
        play(10);
        tools::Touch(Drag, 1, walks + vec2(60, 0));
        play(2);
        const int slot = CameraFollow::GetEntityInput(true);
        EXPECT_EQ(LocalInput::GetMoveAxis(slot), vec2(1, 0)) << int(when);
        EXPECT_EQ(LocalInput::GetCurInputType(slot), sim::InputType::Attack) << int(when);
        tools::Touch(Up, 1, walks);
        tools::Touch(Up, 2, fires);
        play(1);
    }
    app.Frame(0);
}

TEST_F(Touches, ReleasingTheMouseButtonAnywhereEndsFiring) {
    const vec2 ground(700, 250), outside(-80, 900), stick = PlaceOf({0, Down, 1, "AttackStick"});
    const struct {
        const char* What;
        vec2 To; // where the button is released
        std::function<void()> Meanwhile = [] {};
    } cases[] = {{"nothing", ground},
                 {"out of the window", outside},
                 {"over another button", PlaceOf({0, Down, 1, "Reload"})},
                 {"over the sticks", stick},
                 {"the bag is opened", ground, [&] { Replay({{0, Down, 3, "Bag"}, {1, Up, 3, "Bag"}}); }},
                 {"a finger on the same stick", ground,
                  [&] { Replay({{0, Down, 3, "AttackStick"}, {1, Up, 3, "AttackStick"}}); }}};
    for (const vec2 from : {ground, stick})
        for (const auto& each : cases) {
            Mouse(SDL_MOUSEMOTION, from);
            Mouse(SDL_MOUSEBUTTONDOWN, from);
            EXPECT_EQ(LocalInput::GetCurInputType(slot), sim::InputType::Attack) << each.What;
            each.Meanwhile();
            Mouse(SDL_MOUSEMOTION, each.To);
            Mouse(SDL_MOUSEBUTTONUP, each.To);
            ExpectAtRest(each.What);
        }
}

TEST_F(Touches, AClickOnAControlShootsAtAnEnemyBehindIt) {
    engine::Input::SetUsesTouch(false);
    Play(2);
    lockstep::EntityHandle foe;
    for (auto [entity, avatar] : Frame().All<sim::Avatar>())
        if (entity != self) foe = entity;
    const vec2 at = PlaceOf({0, 0, 0, "AbilityStick"});
    Mouse(SDL_MOUSEMOTION, at);
    const auto* ability = engine::Scene::Find("AbilityStick")->Get<Joystick>();
    for (const bool isBehind : {false, true}) {
        const vec2 offset = VectorToMouse() * (isBehind ? 1.f : -0.5f);
        Frame().Get<lockstep::Pose3D>(foe).Position =
            Frame().Get<lockstep::Pose3D>(self).Position + ToSim(glm::vec3(offset.x, 0, offset.y));
        Play(3);
        Mouse(SDL_MOUSEBUTTONDOWN, at);
        EXPECT_EQ(UIAttackControl::Instance->joystick->IsDown(), isBehind);
        EXPECT_EQ(ability->IsDown(), !isBehind);
        Mouse(SDL_MOUSEBUTTONUP, at);
        Play(60);
    }
}

TEST_F(Touches, TheMousePointsAtAnEmoteWhileTheKeyIsHeld) {
    engine::Input::SetUsesTouch(false);
    Mouse(SDL_MOUSEMOTION, {900, 250});
    SDL_Event key{};
    key.type = SDL_KEYDOWN;
    key.key.keysym.scancode = SDL_SCANCODE_T;
    SDL_PushEvent(&key);
    Play(2);
    for (const char* emote : {"Emote1", "Emote4"}) {
        Mouse(SDL_MOUSEMOTION, PlaceOf({0, 0, 0, emote}));
        EXPECT_TRUE(engine::Scene::Find(emote)->FindBelow("Chosen")->IsActive()) << emote;
    }
    Mouse(SDL_MOUSEMOTION, PlaceOf({0, 0, 0, "EmoteCancel"}));
    EXPECT_FALSE(engine::Scene::Find("Emote4")->FindBelow("Chosen")->IsActive());
    key.type = SDL_KEYUP;
    SDL_PushEvent(&key);
    Play(2);
}

// The sticks are hidden from mouse players, and clicks in their place fire. The first touch shows the sticks, and is
// applied to them. It also moves the buttons to their touch layout, but still presses the one that it has hit.
TEST_F(Touches, TheSticksShowOnlyForTouch) {
    const vec2 walks(187, 562), fires(1136, 580);
    for (const vec2 at : {vec2(700, 250), walks, fires}) {
        Mouse(SDL_MOUSEMOTION, at);
        Mouse(SDL_MOUSEBUTTONDOWN, at);
        EXPECT_EQ(LocalInput::GetCurInputType(slot), sim::InputType::Attack) << at.x;
        EXPECT_GT(glm::dot(LocalInput::GetAttackAxis(slot), glm::normalize(VectorToMouse())), 0.99f) << at.x;
        EXPECT_EQ(LocalInput::GetMoveAxis(slot), vec2(0)) << at.x;
        Mouse(SDL_MOUSEBUTTONUP, at);
    }
    tools::Touch(Down, 1, walks);
    Play(1);
    tools::Touch(Drag, 1, walks + vec2(60, 0));
    Play(2);
    EXPECT_EQ(LocalInput::GetMoveAxis(slot), vec2(1, 0));
    tools::Touch(Up, 1, walks + vec2(60, 0));
    Play(2);
    for (const uint32_t what : {SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP}) // SDL reports each touch also as a click
        Mouse(what, walks, 2, 1 / 30., SDL_TOUCH_MOUSEID);
    EXPECT_TRUE(engine::Input::UsesTouch());

    Mouse(SDL_MOUSEBUTTONDOWN, {700, 250});
    Mouse(SDL_MOUSEBUTTONUP, {700, 250});
    Play(60);
    Sent();
    const vec2 throws = PlaceOf({0, Down, 1, "PropStick"});
    tools::Touch(Down, 1, throws);
    Play(3);
    tools::Touch(Up, 1, throws);
    Play(3);
    EXPECT_EQ(Sent(), "Send tacticalPropUse command\n");
    EXPECT_GT(glm::distance(PlaceOf({0, Down, 1, "PropStick"}), throws), 50);
}

// The buttons that leave the battle appear at the hero's death, out of reach of thumbs that still use the controls.
TEST_F(Touches, ThumbsThatGoOnFiringDontLeaveTheBattle) {
    std::vector<vec2> places;
    for (const char* control : {"AttackStick", "AbilityStick", "PropStick", "Bottle", "Reload", "Move"})
        places.push_back(PlaceOf({0, Down, 1, control}));
    sim::HarmInfo harm;
    harm.Val = 100000;
    harm.SourceEntity = self;
    sim::CombatUtils::DealDamage(Frame(), self, harm);
    Play(3);
    const engine::Object& panel = *engine::Scene::Find("WatchNode");
    int clicks = 0;
    for (const char* name : {"Lobby", "Leave"})
        panel.FindBelow(name)->Get<engine::Button>()->onClick.Handlers.Add([&] { ++clicks; });
    Play(30); // until they appear
    ASSERT_TRUE(engine::ShowsInScene(*panel.FindBelow("Lobby")));
    for (const vec2& thumb : places) {
        tools::Touch(Down, 1, thumb);
        Play(3);
        tools::Touch(Up, 1, thumb);
        Play(5);
    }
    EXPECT_EQ(clicks, 0);
}

class DyingHero : public Touches, public testing::WithParamInterface<const char*> {};
TEST_P(DyingHero, ReleasesTheSticks) {
    Hold(GetParam());
    sim::HarmInfo harm;
    harm.Val = 100000;
    harm.SourceEntity = self;
    for (int i = 0; i < 5 && Frame().Get<sim::CombatFsm>(self).State != sim::CombatState::Death; ++i) {
        sim::CombatUtils::DealDamage(Frame(), self, harm);
        Play(1);
    }
    ASSERT_EQ(Frame().Get<sim::CombatFsm>(self).State, sim::CombatState::Death);
    Play(2);
    ExpectAtRest("the hero is dead");
    Replay({{1, Up, 1, "Move"}, {0, Up, 2, "Move"}});
    EXPECT_EQ(Sent(), "");
    ExpectAtRest("the fingers are gone");
}
INSTANTIATE_TEST_SUITE_P(Sticks, DyingHero, testing::Values("AttackStick", "PropStick", "AbilityStick"));

} // namespace client
