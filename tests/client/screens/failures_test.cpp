#include "client/framework/vorlan_tools.h"
#include "client/net/match_manager.h"
#include "client/net/match_utils.h"
#include "client/screens/load_controller.h"
#include "client/screens/ui_set.h"
#include "client/screens/ui_watch_control.h"
#include "client/views/camera_follow.h"
#include "client/widgets/ui_dialog_controller.h"
#include "client/widgets/ui_loading.h"
#include "client/widgets/ui_net_work_loading.h"
#include "lockstep/session/runner.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "tests/client/screens/lobby_client.h"

namespace client {

// What goes wrong between Play and the result: the player hears of it, and something that he can press works.
class FailureTest : public LobbyClient {
  protected:
    FailureTest() : LobbyClient({.AdminKey = "k", .BotsFrom = 0, .FillAfter = 300, .StartAfter = 2000}) {}
    void TearDown() override {
        MatchUtils::LeaveTimeout = 15'000;
        lockstep::SessionRunner::ShutdownAll(true);
    }
    static bool Reads(const std::string& words) { // somewhere on the screen
        for (auto* text : Any("MainUINode")->AllBelow<engine::Text>())
            if (text->Owner().IsActiveInScene() && text->text.find(words) != std::string::npos) return true;
        return false;
    }
    static constexpr const char* Lost = "The connection to the battle is lost";
    static bool IsAtPeace() { // nothing covers the lobby
        return !LoadController::Instance().IsLoading() && !LoadController::Instance().matchView->Owner().IsActive();
    }
    static sim::GameStatus Status() {
        const sim::Frame* frame = VorlanTools::GetFrame();
        return frame ? frame->GameStatus() : sim::GameStatus::Matching;
    }
    void ConfirmError() {
        ASSERT_TRUE(Until([] { return Reads(Lost); }, 15'000)) << Log;
        Draw("44-connection-lost");
        UINetWorkLoading::Instance().dialogPage->OnClickOkBtn();
    }
};

TEST_F(FailureTest, WithoutAMatchTheLobbyIsBackAndPlayWorks) {
    const struct {
        const char *Rule, *Picture, *Says;
    } cases[] = {
        {R"({"On": "/match/ticket/create", "Do": "refuse", "Text": "no", "Times": 1})", "43-no-match", "Timed out"},
        {R"({"On": "match 1", "Do": "refuse", "Code": 2, "Times": 1})", "43b-join-refused", "Timed out"},
        {R"({"On": "match key", "Do": "refuse", "Times": 1})", "43c-no-match-server", Lost}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.Rule);
        ASSERT_TRUE(Until([&] { return !Reads(each.Says); })); // of the one before
        Server.Admin(each.Rule);
        Server.Admin(R"({"On": "/match/room/check", "Do": "refuse", "Times": 0})"); // else he is taken to his room
        Press("Play");
        ASSERT_TRUE(Until([&] { return Reads(each.Says); }, 20'000)) << Log;
        Draw(each.Picture);
        if (Reads(Lost)) UINetWorkLoading::Instance().dialogPage->OnClickOkBtn();
        ASSERT_TRUE(Until([&] { return IsFree("Play") && IsAtPeace(); }, 15'000)) << Log;
        Until([] { return false; }, 300);
        EXPECT_TRUE(IsAtPeace());
        Server.Admin(R"([{"Act": "end"}, {"Act": "clear"}])");
    }
}

TEST_F(FailureTest, ALostBattleConnectionLeadsBackAndARefusedLeaveCanBeRepeated) {
    Press("Play");
    ASSERT_TRUE(Until([&] { return Status() == sim::GameStatus::Gaming; }, 60'000)) << Log;
    const lockstep::EntityHandle self = CameraFollow::GetEntity(true);
    Server.Admin(R"({"Act": "cut", "Where": "match", "User": )" + std::to_string(GameData::UserId()) + "}");
    ConfirmError();
    ASSERT_TRUE(Until([&] { return Status() == sim::GameStatus::Gaming && IsAtPeace(); }, 60'000)) << Log;
    EXPECT_EQ(CameraFollow::GetEntity(true), self) << "the same hero";
    Until([] { return false; }, 1500);
    Draw("31-rejoin");

    ASSERT_TRUE(Until(
        [&] {
            const auto* own = VorlanTools::GetFrame()->TryGet<sim::Avatar>(CameraFollow::GetEntity(true));
            return own && VorlanTools::GetFrame()->Number() > own->ForbiddenSurrenderTick;
        },
        30'000));
    UISet::Show();
    Panel<UISet>()->OnLeaveRoom();
    Panel<UIDialog>()->OnClickOkBtn();
    ASSERT_TRUE(Until([&] { return UIWatchControl::IsShow; }, 20'000)) << Log;

    Server.Admin(R"({"On": "match 2", "Do": "refuse", "Code": 3, "Times": 1})");
    Panel<UIWatchControl>()->OnLobbyClick();
    EXPECT_FALSE(UIWatchControl::IsShow);
    ASSERT_TRUE(Until([&] { return UIWatchControl::IsShow; })) << Log;
    Until([] { return false; }, 4000);
    Draw("45-leave-refused");

    MatchUtils::LeaveTimeout = 1500;
    Server.Admin(R"({"On": "match 7", "Do": "silence", "Times": 1})");
    Panel<UIWatchControl>()->OnLobbyClick();
    Until([] { return false; }, 700);
    Draw("46-no-settlement");
    ASSERT_TRUE(Until([&] { return IsFree("Play") || Reads(Lost); }, 20'000)) << Log;
    Draw("46b-no-settlement");
    if (!IsFree("Play")) UINetWorkLoading::Instance().dialogPage->OnClickOkBtn();
    ASSERT_TRUE(Until([&] { return IsFree("Play") && IsAtPeace(); }, 20'000)) << Log;
}

TEST_F(FailureTest, WhoSignsOutInABattleLeavesNoConnectionToTheNextPlayer) {
    Press("Play");
    ASSERT_TRUE(Until([&] { return Status() == sim::GameStatus::Gaming; }, 60'000)) << Log;
    Constants::Logout();
    ASSERT_TRUE(Until([&] { return IsWaiting() && !MatchUtils::InGaming; })) << Log;
    Constants::OnNetWorkError(); // a late word of it
    EXPECT_FALSE(Constants::NetWorkIsError) << "the next battle would never begin";
}

// Somebody signs in elsewhere.
TEST_F(FailureTest, WhoIsThrownOutSignsInAgain) {
    Server.Admin(R"({"Act": "kick", "Where": "team", "User": )" + std::to_string(GameData::UserId()) + "}");
    ASSERT_TRUE(Until([] { return Reads("logged in elsewhere"); })) << Log;
    Draw("47-elsewhere");
}

} // namespace client
