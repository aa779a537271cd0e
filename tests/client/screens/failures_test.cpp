#include <filesystem>

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/vorlan_constants.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/game_event.h"
#include "client/hud/ui_newbie_control.h"
#include "client/net/battle_match_data.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/match_manager.h"
#include "client/net/match_utils.h"
#include "client/screens/load_controller.h"
#include "client/screens/ui_match_view.h"
#include "client/screens/ui_set.h"
#include "client/screens/ui_watch_control.h"
#include "client/setup/manager.h"
#include "client/widgets/ui_dialog_controller.h"
#include "client/widgets/ui_loading.h"
#include "client/widgets/ui_message_controller.h"
#include "client/widgets/ui_net_work_loading.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/runner.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"
#include "tests/client/client_pages.h"
#include "tests/client/screens/lobby_client.h"

namespace client {

// Failures between Play and the result: the player gets a message, and some button works.
class FailureTest : public LobbyClient {
  protected:
    explicit FailureTest(std::string accounts = {}) : LobbyClient(OptionsFor(std::move(accounts))) {}
    static server::ServerOptions OptionsFor(std::string accounts) {
        server::ServerOptions options{
            .AdminKey = "k", .Referee = "none", .BotsFrom = 0, .FillAfter = 300, .StartTimeout = 2500};
        options.Accounts = std::move(accounts);
        return options;
    }
    void TearDown() override {
        MatchUtils::LeaveTimeout = MatchUtils::JoinTimeout = 15'000;
        MatchUtils::SetModeById(1);
        lockstep::SessionRunner::ShutdownAll(true);
    }
    static constexpr const char* Lost = "The connection to the battle is lost";
    static bool IsLobbyClear() { // nothing covers the lobby
        return !LoadController::Instance().IsLoading() && !LoadController::Instance().matchView->Owner().IsActive();
    }
    static sim::GameStatus Status() {
        const sim::Frame* frame = VorlanTools::GetFrame();
        return frame ? frame->GameStatus() : sim::GameStatus::Matching;
    }
    static bool IsFighting() {
        // Only this client simulates the battle (Referee), so the phases before the fight can be skipped.
        using sim::BirthConfig;
        BirthConfig::WaitTime1 = BirthConfig::BanWaitTime1 = BirthConfig::BanInteractTime1 = 1;
        return Status() == sim::GameStatus::Gaming;
    }
    // Drops the connection to the battle, which the client has to restore by itself. Saves a picture of the message.
    void LoseBattle(const char* picture = nullptr) {
        const std::string user = std::to_string(GameData::UserId());
        if (picture) Server.Admin(R"({"On": "/match/room/check", "Do": "cut", "Times": 2})");
        Server.Admin(R"({"Act": "drop", "Where": "match", "User": )" + user + "}");
        ASSERT_TRUE(Until([] { return MatchFlow::Step() == MatchStep::Reconnecting; }, 15'000)) << Log;
        if (picture) {
            EXPECT_TRUE(Until([] { return Reads(Localized("Match_ComesBack")); })) << Log;
            Draw(picture);
        }
        ASSERT_TRUE(Until(
            [] { return MatchFlow::Step() > MatchStep::Found && MatchFlow::Step() < MatchStep::Reconnecting; }, 60'000))
            << Log;
        const int tick = VorlanTools::GetFrameVerified()->Number();
        EXPECT_TRUE(Until([&] { return VorlanTools::GetFrameVerified()->Number() > tick + 60; }, 60'000)) << Log;
        EXPECT_TRUE(Until([] { return !Reads(Localized("Match_ComesBack")); }, 1000));
    }
    void ConfirmError() {
        ASSERT_TRUE(Until([] { return Reads(Lost); }, 15'000)) << Log;
        Draw("44-connection-lost");
        UINetWorkLoading::Instance().dialogPage->OnClickOkBtn();
    }
};

class MatchSearch : public LobbyClient {
  protected:
    MatchSearch() : LobbyClient({.NoBots = true}) {}
    void TearDown() override { lockstep::SessionRunner::ShutdownAll(true); }
};

TEST_F(FailureTest, AFailedMatchReturnsToTheLobby) {
    const struct {
        const char *Rule, *Picture, *Message;
    } cases[] = {
        {R"({"On": "/match/ticket/create", "Do": "refuse", "Text": "no", "Times": 1})", "43-no-match", "took too long"},
        {R"({"On": "/match/ticket/create", "Do": "refuse", "Times": 1,
             "Text": "There is a new version. Open the game again to update!"})",
         "43d-old-content", "Open the game again"},
        {R"({"On": "match key", "Do": "refuse", "Times": 1})", "43c-no-match-server", Lost},
        {R"({"On": "match 1", "Do": "refuse", "Code": 2, "Times": 1})", "43b-join-refused", "took too long"}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.Rule);
        ASSERT_TRUE(Until([&] { return !Reads(each.Message); })); // the message of the case before
        Server.Admin(each.Rule);
        // Otherwise the client would rejoin the room.
        Server.Admin(R"({"On": "/match/room/check", "Do": "refuse", "Times": 0})");
        Press("Play");
        ASSERT_TRUE(Until([&] { return Reads(each.Message); }, 20'000)) << Log;
        Draw(each.Picture);
        if (Reads(Lost)) UINetWorkLoading::Instance().dialogPage->OnClickOkBtn();
        ASSERT_TRUE(Until([&] { return IsFree("Play") && IsLobbyClear(); }, 15'000)) << Log;
        Wait(300);
        EXPECT_TRUE(IsLobbyClear());
        Server.Admin(R"([{"Act": "end"}, {"Act": "clear"}])");
    }
}

// The server may be newer than the client, which then leaves the room and can find the next match.
TEST_F(FailureTest, RoomsOfUnknownModesAreLeft) {
    auto& queue =
        const_cast<GameModeData&>(GameModeAssetConfig::GetModeDataByQueueName(MatchUtils::QueueName)).queueName;
    const std::string known = queue;
    Press("Play");
    ASSERT_TRUE(Until([] { return MatchUtils::StartMatchTime != 0; })) << Log;
    queue = "of tomorrow";
    const bool isTold = Until([] { return Reads("took too long"); }, 20'000);
    queue = known;
    EXPECT_TRUE(isTold) << Log;
    ASSERT_TRUE(Until([&] { return IsFree("Play") && IsLobbyClear() && !MatchUtils::InGaming; }, 15'000)) << Log;
    Wait(300);
    EXPECT_TRUE(IsLobbyClear()) << "the client has rejoined the room";
    Press("Play");
    ASSERT_TRUE(Until([] { return VorlanTools::GetFrame() != nullptr; }, 30'000)) << Log;
}

// The client has another map for the mode, so the server would simulate a different battle.
TEST_F(FailureTest, AnOutdatedClientShowsAMessage) {
    auto& map = const_cast<GameModeData&>(GameModeAssetConfig::GetModeDataByQueueName(MatchUtils::QueueName)).mapName;
    const std::string known = std::exchange(map, "QuarryGame");
    Press("Play");
    const bool isTold = Until([] { return Reads(Localized("Match_Version")); }, 20'000);
    map = known;
    ASSERT_TRUE(isTold) << Log;
    Draw("44d-too-old");
    UINetWorkLoading::Instance().dialogPage->OnClickOkBtn();
    ASSERT_TRUE(Until([&] { return IsFree("Play") && IsLobbyClear(); }, 15'000)) << Log;
    EXPECT_FALSE(Within([] { return MatchUtils::InGaming; }, 1500)) << "the client has rejoined the battle";
    Press("Play"); // with the matching version
    EXPECT_TRUE(Until(IsFighting, 60'000)) << Log;
}

TEST_F(FailureTest, TwoPressesOnASlowNetworkStartOneMatch) {
    Server.Admin(R"({"On": "/match/room/check", "Do": "delay", "Ms": 300, "Times": 2})");
    for (int i = 0; i < 2; ++i) GameEvent::DispatchEvent("LobbyControl_On_Play_Click");
    Until([] { return Reads("took too long") || MatchUtils::InGaming; }, 1000);
    EXPECT_FALSE(Reads("took too long")) << Log;
    EXPECT_NE(MatchUtils::StartMatchTime, 0);
}

TEST_F(FailureTest, PlayWorksBeforeTheLobbyIsReady) {
    Server.Admin(R"({"On": "/match/room/check", "Do": "delay", "Ms": 1500, "Times": 1})");
    Manager::Scene().LoadScene("Lobby", {});
    Wait(100);
    ASSERT_TRUE(Until([&] { return IsFree("Play"); })) << Log;
    Press("Play");
    EXPECT_TRUE(Until([] { return MatchUtils::StartMatchTime != 0; })) << Log;
    End(); // the game is closed during the search
    EXPECT_EQ(MatchUtils::StartMatchTime, 0) << "the search outlives the game";
}

TEST_F(FailureTest, TheClientReconnectsAndRepeatsARefusedLeave) {
    Press("Play");
    ASSERT_TRUE(Until(IsFighting, 60'000)) << Log;
    ASSERT_TRUE(Until([] { return CameraFollow::Self() != lockstep::EntityHandle(); })) << Log;
    const lockstep::EntityHandle self = CameraFollow::Self();
    // The client reconnects over a bad network.
    Server.Admin(R"({"Act": "link", "Delay": 120, "Jitter": 40, "Loss": 5, "User": )" +
                 std::to_string(GameData::UserId()) + "}");
    ASSERT_NO_FATAL_FAILURE(LoseBattle("44b-comes-back"));
    EXPECT_EQ(CameraFollow::Self(), self) << "the same hero";
    EXPECT_TRUE(IsFighting() && IsLobbyClear());
    Draw("31-rejoin", 2000);

    ASSERT_TRUE(Until(
        [&] {
            const auto* own = VorlanTools::GetFrame()->TryGet<sim::Avatar>(CameraFollow::Self());
            return own && VorlanTools::GetFrame()->Number() > own->ForbiddenSurrenderTick;
        },
        30'000));
    LocalCommand::SendCommandSurrender(); // the settings screen would open the result afterwards
    ASSERT_TRUE(Until([&] { return UIWatchControl::IsShow; }, 20'000)) << Log;

    // A dead player who reconnects sees the team's rank and the way to the lobby.
    ASSERT_NO_FATAL_FAILURE(LoseBattle());
    EXPECT_TRUE(Until([&] { return IsFighting() && IsLobbyClear() && UIWatchControl::IsShow; }, 60'000)) << Log;
    ASSERT_TRUE(Until([] { return Panel<UIWatchControl>() && Panel<UIWatchControl>()->failNode->IsActive(); }));
    Draw("31b-rejoin-dead");

    Server.Admin(R"({"On": "match 2", "Do": "refuse", "Code": 3, "Times": 1})");
    Panel<UIWatchControl>()->OnLobbyClick();
    EXPECT_FALSE(UIWatchControl::IsShow);
    ASSERT_TRUE(Until([&] { return UIWatchControl::IsShow; })) << Log;
    Draw("45-leave-refused", 4500);

    MatchUtils::LeaveTimeout = std::getenv("PICTURES") ? 1500 : 200;
    Server.Admin(R"({"On": "match 7", "Do": "silence", "Times": 1})");
    Panel<UIWatchControl>()->OnLobbyClick();
    Draw("46-no-settlement", 700);
    ASSERT_TRUE(Until([&] { return IsFree("Play") || Reads(Lost); }, 20'000)) << Log;
    Draw("46b-no-settlement");
    if (!IsFree("Play")) UINetWorkLoading::Instance().dialogPage->OnClickOkBtn();
    ASSERT_TRUE(Until([&] { return IsFree("Play") && IsLobbyClear(); }, 20'000)) << Log;
}

TEST_F(FailureTest, TheTeamSeesAReconnectedMemberAsPlaying) {
    LuaManager::Instance().DispatchLuaEvent("OnModeChange", 2, true);
    ASSERT_TRUE(Until([] { return LobbyTeamUtils::Instance().isConnect; })) << Log;
    Press("Slot1");
    ASSERT_TRUE(Until([] { return LobbyTeamUtils::Instance().IsInRoom(); })) << Log;
    Press("Play");
    ASSERT_TRUE(Until(IsFighting, 60'000)) << Log;
    Server.Admin(R"({"Act": "cut", "Where": "match", "User": )" + std::to_string(GameData::UserId()) + "}");
    EXPECT_TRUE(Until([] { return VorlanConstants::Ping() > 600; }, 5000))
        << "the displayed ping rises without responses";
    ASSERT_NO_FATAL_FAILURE(LoseBattle());
    // The player may also return to the lobby, from which the client rejoins as soon as the server responds.
    Server.Admin(R"({"On": "/match/room/check", "Do": "cut", "Times": 0})");
    Server.Admin(R"({"Act": "drop", "Where": "match", "User": )" + std::to_string(GameData::UserId()) + "}");
    ASSERT_TRUE(Until([] { return Reads(Localized("Match_ComesBack")); }, 15'000)) << Log;
    UINetWorkLoading::Instance().dialogPage->OnClickOkBtn();
    ASSERT_TRUE(Until([&] { return IsFree("Play") && IsLobbyClear(); }, 20'000)) << Log;
    Draw("44c-lobby-without-server");
    Server.Admin(R"({"Act": "clear"})");
    ASSERT_TRUE(Until([&] { return IsFighting() && IsLobbyClear(); }, 60'000)) << Log;
    EXPECT_EQ(LobbyTeamUtils::Instance().GetPlayerById(0).State, LobbyPlayerState::Playing);
}

TEST_F(FailureTest, SigningOutInABattleClosesItsConnection) {
    Press("Play");
    ASSERT_TRUE(Until([&] { return Status() == sim::GameStatus::Gaming; }, 60'000)) << Log;
    Constants::Logout();
    ASSERT_TRUE(Until([&] { return IsWaiting() && !MatchUtils::InGaming; })) << Log;
    Constants::OnNetWorkError(); // a late event of the old connection
    EXPECT_FALSE(MatchUtils::NetWorkIsError) << "the next battle would never begin";
}

TEST_F(MatchSearch, EndsWhenANewerDeviceHasTheAccount) {
    Press("Play");
    ASSERT_TRUE(Until([] { return MatchUtils::StartMatchTime != 0 && LobbyTeamUtils::Instance().isConnect; })) << Log;
    Server.Admin(R"({"Act": "kick", "Where": "team", "User": )" + std::to_string(GameData::UserId()) + "}");
    ASSERT_TRUE(Until([] { return Reads("opened elsewhere"); })) << Log;
    EXPECT_TRUE(Until([&] { return Server.State().find("battle_royale_single") == std::string::npos; }, 1500))
        << "the ticket would start a battle without its player";
    ASSERT_TRUE(tests::Press("Play here"));
    EXPECT_TRUE(Until([&] { return IsFree("Play"); })) << Log;
}

// Cancelling works before the server has created the ticket, and when it doesn't respond.
TEST_F(MatchSearch, EndsAtOnceWithCancel) {
    const std::string silent = R"({"On": "/match/ticket/", "Do": "silence", "Skip": 1, "Times": 0})";
    for (const std::string& rule :
         {std::string(R"({"On": "/match/ticket/create", "Do": "delay", "Ms": 1200, "Times": 1})"),
          std::string(R"({"On": "/match/ticket/", "Do": "delay", "Ms": 1200, "Skip": 1, "Times": 2})"), silent}) {
        SCOPED_TRACE(rule);
        Server.Admin(rule);
        Press("Play");
        Object& face = LoadController::Instance().matchView->Owner();
        ASSERT_TRUE(Until([&] { return face.IsActiveInScene(); })) << Log;
        Wait(600); // an earlier tap would be ignored as a double tap
        Tap(*face.FindBelow("Cancel"));
        EXPECT_TRUE(Until([&] { return IsFree("Play") && !face.IsActive(); }, 800)) << Log;
        EXPECT_FALSE(Within([] { return MatchUtils::StartMatchTime != 0 || Reads("took too long"); }, 2000)) << Log;
        if (rule == silent) continue; // an unresponsive server can't delete the ticket yet
        EXPECT_EQ(Server.State().find("battle_royale_single"), std::string::npos) << "the ticket stays";
    }
    Server.Admin(R"({"Act": "clear"})");
    Press("Play");
    EXPECT_TRUE(Until([] { return MatchUtils::StartMatchTime != 0; })) << "a new search starts" << Log;
}

TEST_F(FailureTest, ASilentMatchServerTimesOut) {
    MatchUtils::JoinTimeout = 500;
    Server.Admin(R"([{"On": "match 1", "Do": "silence", "Times": 0}, {"On": "match 3", "Do": "silence", "Times": 0}])");
    Press("Play");
    ASSERT_NO_FATAL_FAILURE(ConfirmError());
    ASSERT_TRUE(Until([&] { return IsFree("Play") && IsLobbyClear(); }, 15'000)) << Log;
    EXPECT_FALSE(Within([] { return MatchUtils::InGaming; }, 1500)) << "the client has rejoined the silent room";
    Server.Admin(R"({"Act": "clear"})");
    MatchUtils::JoinTimeout = 15'000;
    Press("Play");
    EXPECT_TRUE(Until([] { return DuvSceneManager::InGameScene(); }, 30'000)) << Log;
}

TEST_F(FailureTest, AChallengeWonWithoutAServerIsPaidLater) {
    Server.Admin(R"({"On": "/v1/client/", "Do": "cut", "Times": 0})");
    engine::Settings::SetText(GameSetting::ServerKey("Won_0"), "1234567890 2");
    BattleChallengeData::JoinChallengeRoom("YardGame", {});
    ASSERT_TRUE(Until([] { return UINewbieControl::Find() && IsFighting(); }, 30'000)) << Log;
    sim::EventOnChallengeFinish won;
    won.Result = true;
    lockstep::SimEventDispatcher::Deliver(won);
    EXPECT_TRUE(Until([] { return UINewbieControl::Find()->finishNode->IsActiveInScene(); }, 1000));
    Draw("48-challenge-won-unheard");
    ASSERT_TRUE(Until([&] { return Shows("Robots"); }, 15'000)) << Log;
    Press("Back");
    Server.Admin(R"({"Act": "clear"})");
    EXPECT_TRUE(Until([&] { return TextOf("Gold") == "450"; }, 30'000)) << "two prizes, and a refused one: " << Log;
}

TEST_F(FailureTest, BattlesAgainstBotsNeedNoServer) {
    Server.Admin(R"([{"On": "/", "Do": "silence", "Times": 0}, {"Act": "drop", "Where": "team", "User": )" +
                 std::to_string(GameData::UserId()) + "}]");
    Press("Hero");
    ASSERT_TRUE(Until([&] { return Shows("Robots"); })) << Log;
    Press("Robots");
    ASSERT_TRUE(Until([] { return tests::Press("Quarry"); })) << Log;
    EXPECT_TRUE(Until([] { return Status() != sim::GameStatus::Matching; }, 60'000)) << Log;
}

TEST_F(FailureTest, ABattleClosesTheLobbysDialogs) {
    std::optional<bool> answer;
    UIMessageController::Instance().LuaShowQuestionBox("Settings_Logout", [&](bool isYes) { answer = isYes; }, "", "");
    UIDialogController::Instance().ShowDialog("Settings_Logout",
                                              UIDialogController::Call([] { ADD_FAILURE() << "not confirmed"; }));
    Press("Play");
    ASSERT_TRUE(Until([] { return DuvSceneManager::InGameScene(); }, 30'000)) << Log;
    EXPECT_TRUE(Until([&] { return answer == false; }, 1000));
    EXPECT_TRUE(Until([] { return !UIDialogController::Instance().dialogPage->Owner().IsActive(); }, 1000));
}

TEST_F(FailureTest, AnExpiredTokenIsRenewed) {
    Server.Admin(R"({"Act": "skip", "Ms": 10800000})"); // the client still uses its old token
    Press("Play");
    EXPECT_TRUE(Until([] { return MatchUtils::InGaming; }, 15'000)) << Log;
    EXPECT_FALSE(Reads("opened elsewhere"));
}

TEST_F(FailureTest, AnInvalidSessionShowsOneMessage) {
    Server.Admin(R"({"On": "/match/", "Do": "refuse", "Code": 401, "Times": 0})");
    Press("Play");
    ASSERT_TRUE(Until([] { return Reads(Localized("Please sign in again.")); })) << Log;
    EXPECT_FALSE(Reads("opened elsewhere")) << "the reason isn't known";
    EXPECT_FALSE(Within([] { return Reads("took too long"); }, 700));
    Server.Admin(R"({"Act": "clear"})");
    ASSERT_TRUE(tests::Press("OK"));
    EXPECT_TRUE(Until([&] { return !IsInLobby(); }) && Until([&] { return IsInLobby(); }))
        << "signed in automatically" << Log;
}

// Another device signs in during a battle. Afterwards the player returns to that battle.
TEST_F(FailureTest, PlayHereRejoinsTheBattle) {
    auto isInBattle = [] { return VorlanTools::GetFrameVerified() && VorlanTools::GetFrameVerified()->Number() > 1; };
    Press("Play");
    ASSERT_TRUE(Until(isInBattle, 60'000)) << Log;
    Server.Admin(R"({"Act": "kick", "Where": "team", "User": )" + std::to_string(GameData::UserId()) + "}");
    ASSERT_TRUE(Until([] { return Reads("opened elsewhere"); })) << Log;
    Draw("47-elsewhere");
    ASSERT_TRUE(tests::Press("Play here"));
    ASSERT_TRUE(Until([&] { return !isInBattle(); })) << Log;
    EXPECT_TRUE(Until(isInBattle, 60'000)) << Log;
    EXPECT_FALSE(Reads("opened elsewhere"));
}

// The server is restarted during battles.
class RestartTest : public FailureTest {
  protected:
    RestartTest() : FailureTest(File) {}
    ~RestartTest() override {
        for (const char* part : {"", "-wal", "-shm"}) std::filesystem::remove(File + part);
    }
    void Restart() {
        server::ServerOptions options = OptionsFor(File);
        server::GameServer& running = m_next ? *m_next : Server;
        options.Port = running.Port();
        running.Stop();
        m_next = std::make_unique<server::GameServer>(std::move(options));
        m_next->Start();
    }
    static inline const std::string File = testing::TempDir() + std::to_string(getpid()) + "restarted.db";

  private:
    std::unique_ptr<server::GameServer> m_next;
};

TEST_F(RestartTest, LostTeamsAndBattlesAreReported) {
    LuaManager::Instance().DispatchLuaEvent("OnModeChange", 2, true);
    ASSERT_TRUE(Until([] { return LobbyTeamUtils::Instance().isConnect; })) << Log;
    Press("Slot1");
    ASSERT_TRUE(Until([] { return LobbyTeamUtils::Instance().IsInRoom(); })) << Log;
    Restart();
    EXPECT_TRUE(Until([] { return Reads(Localized("Team_Gone")); }, 20'000)) << Log;
    Draw("48-team-gone");
    EXPECT_FALSE(LobbyTeamUtils::Instance().IsInRoom());
    ASSERT_TRUE(Until([&] { return IsFree("Play"); })) << Log;

    Press("Play");
    ASSERT_TRUE(Until(IsFighting, 60'000)) << Log;
    Restart();
    EXPECT_TRUE(Until([] { return Reads(Localized("Match_Gone")); }, 20'000)) << Log;
    Draw("48b-battle-gone");
    EXPECT_FALSE(Reads(Localized("Match_Over")));
    ASSERT_TRUE(tests::Press("OK"));
    EXPECT_TRUE(Until([&] { return IsFree("Play") && IsLobbyClear(); }, 20'000)) << Log;
}

} // namespace client
