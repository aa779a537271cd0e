#include "client/bridge/vorlan_tools.h"
#include "client/framework/game_event.h"
#include "client/hud/ui_newbie_control.h"
#include "client/hud/ui_newbie_text_control.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_newbie_data.h"
#include "client/net/match_utils.h"
#include "client/screens/guide_views.h"
#include "client/screens/load_controller.h"
#include "client/setup/manager.h"
#include "client/tables/guide_asset_config.h"
#include "sim/model/frame.h"
#include "tests/client/client_pages.h"
#include "tests/client/screens/lobby_client.h"

namespace client {

class GuideTest : public LobbyClient {
  protected:
    GuideTest() { SkipsGuide = false; }
    bool Speaks(const char* step) { return Shows(step) && Node(step)->FindBelow("Says")->IsActiveInScene(); }
    bool SpeaksAtAll() {
        return Speaks("GuideWelcome") || Speaks("GuidePlay") || Speaks("GuideHero") || Speaks("GuideTasks") ||
               Speaks("GuideChest") || Speaks("GuideSeason");
    }
    bool SpeaksWithStars(const char* step) { // the server's responses reset the number of stars
        return Until([&] {
            GameData::TotalStars = 9;
            UIGuideShowView::CheckAllShow();
            return Speaks(step);
        });
    }
    void PressLifted(const char* button) { // waits until it is above the mask
        ASSERT_TRUE(Until([&] { return Node(button)->Parent()->Name == "Says"; })) << Log;
        Press(button);
    }
    void Touch(const char* step) { Node(step)->FindBelow("Dark")->Get<engine::Button>()->Click(); }
    void SkipLesson() {
        Any("SkipLesson")->Get<engine::Button>()->Click();
        EXPECT_TRUE(Until([] { return tests::Press(Localized("Common_Tips_Confirm")); })) << Log;
    }
    void ReturnToLobby() { // as after a battle
        Manager::Scene().LoadScene("Lobby", {});
        ASSERT_TRUE(Until([&] { return IsFree("Play"); })) << Log;
        Wait(700);
    }
};

TEST_F(GuideTest, LeadsANewPlayerIntoTheFirstBattleAndThroughTheLobbyOnce) {
    Object *play = Node("Play"), *home = play->Parent();
    const int index = play->SiblingIndex();
    const glm::vec2 place = play->Rect->Position;
    ASSERT_TRUE(Until([&] { return Speaks("GuideWelcome"); })) << Log;
    Draw("03-guide-1-welcome");
    for (const char* later : {"Tasks", "Chest", "Slot1"}) EXPECT_FALSE(Shows(later)) << later;
    Touch("GuideWelcome");
    ASSERT_TRUE(Until([&] { return Speaks("GuidePlay") && play->Parent() != home; })) << Log;
    Draw("03-guide-2-play");
    Touch("GuidePlay"); // only the button continues
    EXPECT_TRUE(Speaks("GuidePlay"));

    // Another page may cover the lobby during a step; afterwards the button is above the mask again.
    home->SetActive(false);
    Wait(100);
    home->SetActive(true);
    ASSERT_TRUE(Until([&] { return play->IsActiveInScene() && play->Parent() != home; })) << Log;

    Press("Play");
    ASSERT_TRUE(Until([&] { return !SpeaksAtAll(); })) << Log;
    EXPECT_EQ(play->Parent(), home);
    EXPECT_EQ(play->SiblingIndex(), index);
    EXPECT_EQ(play->Rect->Position, place);
    for (const char* later : {"Tasks", "Chest", "Slot1"}) EXPECT_TRUE(Shows(later)) << later;

    // The tutorial comes first, and can be skipped.
    ASSERT_TRUE(Until([&] { return Any("SkipLesson") != nullptr; }, 20'000)) << Log;
    SkipLesson();
    ASSERT_TRUE(Until([] { return MatchUtils::StartMatchTime != 0; }, 20'000)) << "then the requested match starts";
    MatchUtils::CancelMatch({});
    Server.Admin(R"({"Act": "chest", "User": )" + std::to_string(GameData::UserId()) + "}");
    ReturnToLobby();
    EXPECT_FALSE(SpeaksAtAll());

    // The first stars unlock the other steps.
    ASSERT_TRUE(SpeaksWithStars("GuideHero")) << Log;
    Draw("03-guide-3-hero");
    PressLifted("Hero");
    ASSERT_TRUE(Until([&] { return Node("HeroView") != nullptr; })) << Log;
    EXPECT_FALSE(SpeaksAtAll()) << "the guide waits for the lobby";
    Press("Back");
    ASSERT_TRUE(Until([&] { return Node("HeroView") == nullptr; })) << Log;
    ASSERT_TRUE(SpeaksWithStars("GuideTasks")) << Log;
    Draw("03-guide-4-tasks");
    Touch("GuideTasks");
    ASSERT_TRUE(SpeaksWithStars("GuideChest")) << Log;
    Draw("03-guide-5-chest");
    PressLifted("Chest");
    ASSERT_TRUE(Until([&] { return Node("ChestView") && Shows("ChestView/Back"); })) << Log;
    Press("ChestView/Back");
    ASSERT_TRUE(SpeaksWithStars("GuideSeason")) << Log;
    Draw("03-guide-6-season");
    Touch("GuideSeason");
    Wait(700);
    EXPECT_FALSE(SpeaksAtAll());
    EXPECT_FALSE(Shows("SkipGuide"));
}

// Players who open their chests right after the battle have none left in the lobby.
TEST_F(GuideTest, SkipsTheChestStepWithoutAChest) {
    ASSERT_TRUE(Until([&] { return Speaks("GuideWelcome"); })) << Log;
    GameData::TotalStars = 9;
    for (const char* step : {"FirstBattle", "Play", "Hero", "Task"}) {
        ASSERT_EQ(GuideAssetConfig::CurrType(), step);
        GameEvent::DispatchEvent("CurrGuideEnd");
    }
    EXPECT_EQ(GuideAssetConfig::CurrType(), "Season");
}

// The tutorial's changes to the battle's display and clock end with it.
TEST_F(GuideTest, TheTutorialLeadsIntoARunningBattle) {
    ASSERT_TRUE(Until([&] { return Speaks("GuideWelcome"); })) << Log;
    Touch("GuideWelcome");
    PressLifted("Play");
    EXPECT_TRUE(Until([] { return Reads(Localized("Challenge_Yard")); })) << "while it loads" << Log;
    ASSERT_TRUE(Until([] { return UINewbieControl::Find() && UINewbieControl::Find()->mask->IsActive(); }, 30'000))
        << Log;
    UINewbieControl::Find()->OnMaskClick();
    ASSERT_TRUE(Until([] { return UINewbieTextControl::Instance->Owner().IsActive(); })) << Log;
    SkipLesson(); // during a dialogue
    ASSERT_TRUE(Until(
        [] {
            const sim::Frame* frame = VorlanTools::GetFrame();
            return !BattleData::IsLocal && frame && frame->GameStatus() == sim::GameStatus::Gaming &&
                   !LoadController::Instance().IsLoading();
        },
        60'000))
        << Log;
    EXPECT_TRUE(BattleNewbieData::IsShowAttack()) << "every control is there";
    EXPECT_FALSE(UINewbieControl::Find());
}

// The player may have put the phone away.
TEST_F(GuideTest, ALostTutorialStartsNoBattle) {
    Press("Play");
    ASSERT_TRUE(Until([] { return UINewbieControl::Find() != nullptr; }, 30'000)) << Log;
    UINewbieControl::Find()->OnFinishChallenge(false);
    ASSERT_TRUE(Until([&] { return IsFree("Play"); }, 20'000)) << Log;
    Wait(700);
    EXPECT_EQ(MatchUtils::StartMatchTime, 0);
}

// Whether they read the guide or press Play at once.
TEST_F(GuideTest, AsksPlayersIntoTheTutorialUntilTheyHaveLeftIt) {
    for (const bool reads : {false, true}) {
        SCOPED_TRACE(reads);
        if (reads) {
            ASSERT_TRUE(Until([&] { return Speaks("GuideWelcome"); })) << Log;
            Touch("GuideWelcome");
            PressLifted("Play");
        } else {
            Press("Play");
        }
        ASSERT_TRUE(Until([&] { return Any("SkipLesson") != nullptr; }, 20'000)) << Log;
        Begin(); // the next start
        ConnectScreens();
        ASSERT_TRUE(Until([&] { return IsFree("Play"); }, 20'000)) << Log;
    }
    EXPECT_TRUE(Until([&] { return Speaks("GuidePlay"); })) << Log;
}

TEST_F(GuideTest, StaysSkippedAtTheNextStart) {
    ASSERT_TRUE(Until([&] { return Speaks("GuideWelcome"); })) << Log;
    SkipGuide();
    ASSERT_TRUE(Until([&] { return !SpeaksAtAll() && !Shows("SkipGuide"); })) << Log;
    Wait(300);
    Begin(); // the next start
    ASSERT_TRUE(Until([&] { return IsFree("Play"); }, 20'000)) << Log;
    GameData::TotalStars = 9;
    UIGuideShowView::CheckAllShow();
    Wait(700);
    EXPECT_FALSE(SpeaksAtAll());
}

} // namespace client
