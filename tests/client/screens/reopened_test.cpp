#include <chrono>
#include <optional>

#include "client/bridge/battle_state.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/handheld_manager.h"
#include "client/framework/game_event.h"
#include "client/net/battle_match_data.h"
#include "client/net/http_manager.h"
#include "client/net/match_utils.h"
#include "client/net/platform_services.h"
#include "client/screens/player_settings.h"
#include "client/screens/ui_set.h"
#include "client/screens/ui_watch_control.h"
#include "client/setup/config_manager.h"
#include "client/widgets/ui_dialog_controller.h"
#include "sim/model/avatar.h"
#include "sim/model/frame.h"
#include "tests/client/screens/lobby_client.h"

namespace client {

// The game is closed at various moments and opened again in the same process, as phones do: no state may be left.
class ReopenedGame : public LobbyClient {
  protected:
    ReopenedGame() : LobbyClient({.AdminKey = "k", .BotsFrom = 0, .FillAfter = 300, .StartTimeout = 2000}) {}
    static bool IsFighting() {
        const sim::Frame* frame = VorlanTools::GetFrame();
        return frame && frame->GameStatus() == sim::GameStatus::Gaming;
    }
    // Closes the game, and clears what the device has stored, so that the player has to sign in again.
    void Reopen() {
        End();
        engine::Settings::Clear();
        s_secrets.clear();
        engine::Credentials::SetStore(std::make_unique<Vault>());
        Begin();
    }
    void ExpectAsNew() {
        EXPECT_EQ(VorlanTools::GetVorlanGame(), nullptr);
        EXPECT_FALSE(BattleState::IsLoaded);
        EXPECT_TRUE(BattleMatchData::RoomId.empty());
        EXPECT_TRUE(CameraFollow::TeamList.empty());
        EXPECT_EQ(MatchUtils::StartMatchTime, 0);
        ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
        Wait(700); // pending requests of the last game are answered now
        EXPECT_TRUE(IsWaiting()) << Log;
        EXPECT_EQ(GameData::UserId(), 0);
        EXPECT_EQ(HttpManager::Instance().Token(), "");
        EXPECT_EQ(HttpManager::Instance().RequestCount(), 0);
        EXPECT_FALSE(Services().Auth->IsSignedIn());
    }
};

TEST_F(ReopenedGame, StartsCleanWheneverItWasClosed) {
    const auto slowly = [&](const char* what) {
        Server.Admin(R"({"On": ")" + std::string(what) + R"(", "Do": "delay", "Ms": 500, "Times": 3})");
    };
    const auto search = [&] {
        Press("Play");
        return Until([] { return MatchUtils::StartMatchTime != 0; });
    };
    const auto load = [&] {
        return search() && Until([] { return DuvSceneManager::Instance().InGameScene(); }, 20'000);
    };
    const auto fight = [&] { return load() && Until([] { return IsFighting(); }, 60'000); };
    const struct {
        const char* Moment;
        std::function<bool()> Reach; // from the lobby
    } cases[] = {
        {"the lobby", [] { return true; }},
        {"signing in",
         [&] {
             Reopen();
             if (!Until([&] { return IsWaiting(); })) return false;
             slowly("/auth/");
             Press("Guest");
             return !Within([&] { return IsInLobby(); }, 200);
         }},
        {"a page that waits for its answer",
         [&] {
             slowly("/v1/client/");
             Press("Store");
             Wait(100);
             return true;
         }},
        {"the search",
         [&] {
             slowly("/match/ticket/");
             return search();
         }},
        {"loading", load},
        {"the battle", fight},
        {"the result",
         [&] {
             if (!fight()) return false;
             const auto givesUp = [] { // surrendering is refused in the first seconds of a fight
                 UISet::Show();
                 Panel<UISet>()->OnLeaveRoom();
                 auto* question = Panel<UIDialog>();
                 if (question) question->OnClickOkBtn();
                 return question || UIWatchControl::IsShow; // or the player has died
             };
             if (!Until(givesUp, 60'000)) return false;
             using Clock = std::chrono::steady_clock;
             // When the rank was shown; players take at least a second to continue.
             std::optional<Clock::time_point> reads;
             bool goesOn = false;
             return Until(
                 [&] {
                     const auto* place = UIWatchControl::IsShow ? Panel<UIWatchControl>() : nullptr;
                     if (!reads && place && place->failNode->IsActive()) reads = Clock::now();
                     if (!goesOn && reads && Clock::now() - *reads > std::chrono::seconds(1)) {
                         goesOn = true;
                         GameEvent::DispatchEvent("UIWatchControl_ToLobby");
                     }
                     return Node("ResultView") != nullptr;
                 },
                 60'000);
         }},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.Moment);
        ASSERT_TRUE(each.Reach()) << Log;
        Reopen();
        ExpectAsNew();
        LobbyClient::SetUp();
        Server.Admin(R"({"Act": "clear"})");
    }
    ASSERT_TRUE(fight()) << Log;
    EXPECT_TRUE(BattleState::IsLoaded);
    EXPECT_TRUE(CameraFollow::IsFollowSelf());
    EXPECT_FALSE(UIWatchControl::IsShow);
    EXPECT_EQ(Problems, "");
}

// The tables are still loaded from the last game, so their event that applies the settings doesn't come again.
TEST_F(ReopenedGame, AppliesThePlayersSettings) {
    PlayerSettings::SetOpenHandled(false);
    Begin();
    bool isKnown = false;
    ConfigManager::Instance().EnterLoginConfigInit([&] { isKnown = true; });
    ASSERT_TRUE(Until([&] { return isKnown; })) << Log;
    EXPECT_FALSE(HandheldManager::OpenHandheld);
}

} // namespace client
