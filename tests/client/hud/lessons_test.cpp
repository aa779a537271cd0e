#include <SDL.h>

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/game_event.h"
#include "client/hud/ui_newbie_control.h"
#include "client/hud/ui_newbie_text_control.h"
#include "client/input/joystick.h"
#include "client/input/ui_move_control.h"
#include "client/net/battle_newbie_data.h"
#include "client/setup/offline_battle_scene.h"
#include "client/widgets/button_ex.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/widget_tools.h"
#include "engine/app/input.h"
#include "engine/scene/scene.h"
#include "engine/ui/button.h"
#include "engine/ui/image.h"
#include "engine/ui/pointer.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text.h"
#include "lockstep/session/dispatcher.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/sd_events.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/npc_config.h"
#include "tests/client/hud/hud_test.h"

namespace client {

struct HudLessonsTest : HudTest {
    void SetUp() override {
        battle = std::make_unique<OfflineBattleScene>(OfflineBattleOptions{.Map = "Yard", .Players = 1});
        mode = std::exchange(*sim::BirthConfig::GameModel1, sim::GameModel::Challenge);
        UINewbieControl::Show();
        lessons = UINewbieControl::Find();
        ASSERT_NE(lessons, nullptr);
    }
    void TearDown() override {
        UINewbieControl::Hide();
        battle.reset();
        sim::BirthConfig::GameModel1 = mode;
        HudTest::TearDown();
    }
    // The progress display as text. Steps: G done, Y current, D later, + with a check mark; after the space, the edges
    // between them.
    std::string Steps() const {
        std::string nodes, edges;
        const auto children = lessons->progress->Children();
        const size_t total = (children.size() + 1) / 2;
        auto sprite = [](const Object& object) {
            const auto& image = *object.Get<engine::Image>();
            const std::string& name = image.OverrideSprite.empty() ? image.sprite : image.OverrideSprite;
            return name.ends_with("Done") ? 'G' : name.ends_with("Now") ? 'Y' : 'D';
        };
        for (size_t i = 0; i < total; ++i) {
            const Object& node = *children[total - 1 + i];
            nodes += sprite(node);
            if (node.Children().front()->IsActive()) nodes += '+';
            if (i + 1 < total) edges += sprite(*children[total - 2 - i]);
        }
        return nodes + " " + edges;
    }
    std::unique_ptr<OfflineBattleScene> battle;
    UINewbieControl* lessons = nullptr;
    sim::GameModel mode{};
};

TEST_F(HudLessonsTest, GraphsSwitchControlsAndTheirHints) {
    EXPECT_FALSE(BattleNewbieData::IsShowMove());
    auto send = [&](const char* key, bool isOpen) {
        lessons->OnNewbieEvent(sim::SdGraphConfig::GetNewbieKey(key), isOpen);
        app.Frame(0);
    };
    send("Move hint", true);
    EXPECT_FALSE(lessons->moveTipNode->IsActive()); // its control isn't shown yet
    send("Move", true);
    EXPECT_TRUE(BattleNewbieData::IsShowMove());
    EXPECT_TRUE(lessons->moveTipNode->IsActive());
    send("Move hint", false);
    EXPECT_FALSE(lessons->moveTipNode->IsActive());
}

TEST_F(HudLessonsTest, StepsGrowAndShrink) {
    const struct {
        int32_t Cur, Total;
        const char* Steps;
    } cases[] = {{0, 3, "YDD DD"}, {3, 3, "G+G+G+ GG"}, {1, 4, "G+YDD GDD"},
                 {1, 2, "G+Y G"},  {0, 1, "Y "},        {2, 3, "G+G+Y GG"}};
    for (const auto& each : cases) {
        lessons->ShowProgress(each.Cur, each.Total);
        for (int i = 0; i < 3; ++i) app.Frame(0);
        EXPECT_EQ(Steps(), each.Steps);
        EXPECT_EQ(lessons->progressRect->Rect->SizeDelta.x, 37 + 63 * float(each.Total - 1));
    }
    lessons->ShowProgress(4, 3);
    EXPECT_EQ(Steps(), "G+G+Y GG");
}

TEST_F(HudLessonsTest, GraphsSwitchTheArrowsOnTheGround) {
    const Object* guides = engine::Scene::Find("Guides");
    ASSERT_TRUE(guides);
    for (const bool isOn : {false, true}) {
        lessons->OnNewbieEvent(sim::SdGraphConfig::GetNewbieKey("Guides"), isOn);
        EXPECT_EQ(guides->Children()[0]->IsActive(), isOn);
    }
}

TEST_F(HudLessonsTest, TheEndNamesItsReason) {
    while (VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming) app.Frame(0.1);
    lessons->OnFinishChallenge(false);
    EXPECT_EQ(lessons->finishText->textKey, "Newbie_TimeUp");
    VorlanTools::GetFrame()->Get<sim::CombatFsm>(CameraFollow::Self()).State = sim::CombatState::Death;
    lessons->OnFinishChallenge(false);
    EXPECT_EQ(lessons->finishText->textKey, "Newbie_Down");
}

TEST_F(HudLessonsTest, ATextHasAMinimumTime) {
    lessons->OnNewbieTxtEvent(2); // while the battle still loads, as on a slow device
    UINewbieTextControl& box = *UINewbieTextControl::Instance;
    EXPECT_FALSE(box.Owner().IsActive());
    GameEvent::DispatchEvent("HideUILoadGame");
    EXPECT_NE(lessons->mask->IsActive(), box.Owner().IsActive()); // the introduction is shown first
    lessons->OnMaskClick();
    ASSERT_TRUE(box.Owner().IsActive());
    app.Frame(1);
    box.mask->Click();
    EXPECT_TRUE(box.Owner().IsActive());
    EXPECT_FALSE(box.continueTip->IsActive());
    app.Frame(0.3);
    EXPECT_TRUE(box.continueTip->IsActive());
    box.mask->Click();
    EXPECT_FALSE(box.Owner().IsActive());
    EXPECT_EQ(BattleNewbieData::DefaultTxtId, 2);
}

// The highlighted object returns to its parent, and the battle continues.
TEST_F(HudLessonsTest, TheBattlePausesUntilTheHighlightedControlIsPressed) {
    Object& target = *lessons->moveTipNode;
    Object* parent = target.Parent();
    const int index = target.SiblingIndex();
    bool isDone = false;
    lessons->OnNewBieCountDownEvent(300, false);
    UINewbieTextControl::ShowAt(target, 1, [&] { isDone = true; });
    UINewbieTextControl& box = *UINewbieTextControl::Instance;
    EXPECT_EQ(target.Parent(), box.tmp.Get());
    app.Frame(0.1);
    const int32_t tick = VorlanTools::GetFrame()->Number();
    const std::string left = lessons->countDown->text;
    for (int i = 0; i < 20; ++i) app.Frame(0.1);
    EXPECT_EQ(VorlanTools::GetFrame()->Number(), tick);
    EXPECT_EQ(lessons->countDown->text, left); // the countdown is paused, too
    box.mask->Click();
    EXPECT_TRUE(box.Owner().IsActive());
    engine::Pointer finger;
    box.highLight->onPointerDownAction(finger);
    EXPECT_TRUE(isDone);
    EXPECT_FALSE(box.Owner().IsActive());
    EXPECT_EQ(target.Parent(), parent);
    EXPECT_EQ(target.SiblingIndex(), index);
    for (int i = 0; i < 12; ++i) app.Frame(0.1);
    EXPECT_GT(VorlanTools::GetFrame()->Number(), tick);
    EXPECT_NE(lessons->countDown->text, left);
}

// A text covers the controls. Players who were running needn't lift their thumb to close it.
TEST_F(HudLessonsTest, MonstersWaitUntilATextIsClosed) {
    engine::Input::SetUsesTouch(true);
    GameEvent::DispatchEvent("HideUILoadGame");
    lessons->OnMaskClick();
    while (VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming) app.Frame(0.1);
    const auto ticks = [this] { // in a second
        const int32_t from = VorlanTools::GetFrame()->Number();
        for (int i = 0; i < 10; ++i) app.Frame(0.1);
        return VorlanTools::GetFrame()->Number() - from;
    };
    constexpr int32_t Crab = 4;
    lessons->OnNewbieTxtEvent(3);
    EXPECT_GT(ticks(), 20) << "before a monster is there";
    lockstep::FixedVector3 place(3, 0, 0);
    sim::NpcConfig::CreateNpc(*VorlanTools::GetFrameVerified(), 0, Crab, 9000, 0, &place, {}, -1, -1);
    Joystick& stick = *UIMoveControl::Instance->joystick;
    stick.Press(1, {});
    stick.DragTo(1, {90, 0});
    app.Frame(0.1);
    lessons->OnNewbieTxtEvent(3);
    EXPECT_LT(ticks(), 10);
    stick.DragTo(1, {90, 20});
    EXPECT_EQ(ticks() + ticks() + ticks(), 0) << "enough time to read";
    stick.DragTo(1, {-90, 0});
    EXPECT_GT(ticks(), 20);
}

TEST_F(HudLessonsTest, TheCountdownStartsAfterTheFirstTexts) {
    for (int i = 0; i < 100; ++i) app.Frame(0.1);
    const engine::Object &clock = lessons->countDown->Owner(), &words = UINewbieTextControl::Instance->Owner();
    EXPECT_TRUE(lessons->mask->IsActive());
    EXPECT_FALSE(clock.IsActive());
    for (int i = 0; i < 50 && !clock.IsActive(); ++i) {
        app.Frame(0.1);
        if (!lessons->mask->IsActive() && !words.IsActive()) continue;
        const glm::vec2 anywhere = engine::LocalToScreen(*lessons->mask, glm::vec2(0));
        engine::Pointers::Down(1, anywhere);
        engine::Pointers::Up(1, anywhere);
    }
    ASSERT_TRUE(clock.IsActive());
    EXPECT_EQ(lessons->countDown->text, GetNumStr(300));
}

// The reload lesson comes after a fight, and only if the player can reload and isn't reloading already.
struct HudReloadLessonTest : HudLessonsTest {
    void SetUp() override {
        HudLessonsTest::SetUp();
        while (VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming) app.Frame(0.1);
        self = CameraFollow::Self();
        sim::Frame& frame = *VorlanTools::GetFrameVerified();
        constexpr int32_t Pistol = 12001;
        sim::WeaponUtils::AddWeapon(frame, self, Pistol, 0, -1, false, 1);
        GameEvent::DispatchEvent("HideUILoadGame");
        lessons->OnMaskClick();
        lessons->OnNewbieEvent(sim::SdGraphConfig::GetNewbieKey("Reload"), true);
        frame.SetChallengeState(3);
    }
    // Kills once; the third kill would end the challenge.
    void Fight(int32_t left, int32_t spare) {
        sim::SdKillEvent::ExecuteEvent(*VorlanTools::GetFrameVerified(), self, self);
        Keep(left, spare, 30);
    }
    void Keep(int32_t left, int32_t spare, int ticks) {
        sim::Frame& frame = *VorlanTools::GetFrameVerified();
        auto& hands = frame.Get<sim::WeaponContainer>(self);
        hands.CurIndex = 1;
        for (int i = 0; i < ticks; ++i) {
            sim::WeaponUtils::Slot(hands, hands.CurIndex)->BulletNum = left;
            frame.Get<sim::Knapsack>(self).BulletBagVal = spare; // undoes the refills of the map
            app.Frame(0.04);
        }
    }
    bool IsTold() const { return BattleNewbieData::DefaultTxtId == 8; }
    bool IsShown() const { return lessons->reloadTipNode->IsActive(); }
    lockstep::EntityHandle self;
};
TEST_F(HudReloadLessonTest, ANearlyEmptyClipShowsHowToReload) {
    Fight(1, 0);
    EXPECT_FALSE(IsTold() || IsShown());
    Fight(1, 900);
    EXPECT_TRUE(IsTold() && IsShown());
    Keep(sim::WeaponUtils::Weapon(*VorlanTools::GetFrameVerified(), self).ClipSize, 900, 3); // a full clip
    EXPECT_FALSE(IsShown());
    Keep(1, 900, 40); // the text has a minimum time
    EXPECT_TRUE(IsShown());
    UINewbieTextControl::Instance->Close();
    LocalCommand::SendReloadCommand();
    for (int i = 0; i < 5; ++i) app.Frame(0.1);
    EXPECT_FALSE(IsShown());
}
TEST_F(HudReloadLessonTest, AFightThatHurtsShowsHowToHeal) {
    constexpr int32_t Heal = 4;
    sim::Frame& frame = *VorlanTools::GetFrameVerified();
    const auto isPointedAt = [&] { return lessons->bloodBottleTipNode->IsActive(); };
    for (const char* key : {"Health", "Bottle"}) lessons->OnNewbieEvent(sim::SdGraphConfig::GetNewbieKey(key), true);
    frame.Get<sim::ReplenishBlood>(self).BloodVolume = 500;
    Fight(12, 0);
    EXPECT_FALSE(isPointedAt()) << "healing is impossible at full health";
    frame.Get<sim::Damageable>(self).ReplyHealth = 0;
    Fight(12, 0);
    EXPECT_TRUE(isPointedAt());
    EXPECT_EQ(BattleNewbieData::DefaultTxtId, Heal);
    Keep(12, 0, 40); // the text, which covers the control, has a minimum time
    for (const uint32_t turn : {SDL_KEYDOWN, SDL_KEYUP}) {
        SDL_Event key{};
        key.type = turn;
        key.key.keysym.scancode = SDL_SCANCODE_F;
        SDL_PushEvent(&key);
        Keep(12, 0, 5);
    }
    EXPECT_FALSE(UINewbieTextControl::Instance->Owner().IsActive());
    EXPECT_FALSE(isPointedAt());
}
TEST_F(HudReloadLessonTest, ReloadingPlayersGetNoLesson) {
    Fight(0, 900); // an empty gun reloads automatically
    EXPECT_FALSE(IsTold() || IsShown());
}

} // namespace client
