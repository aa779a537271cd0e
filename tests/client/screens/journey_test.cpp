#include <algorithm>
#include <functional>
#include <numeric>
#include <set>
#include <thread>

#include "client/bridge/battle_state.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/game_event.h"
#include "client/hud/ui_newbie_control.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_newbie_data.h"
#include "client/net/battle_result_data.h"
#include "client/net/http_manager.h"
#include "client/net/match_manager.h"
#include "client/screens/load_controller.h"
#include "client/screens/ui_reward_watch_control.h"
#include "client/screens/ui_set.h"
#include "client/screens/ui_train_control.h"
#include "client/screens/ui_versus_result.h"
#include "client/screens/ui_versus_watch_control.h"
#include "client/screens/ui_watch_control.h"
#include "client/tables/challenge_level_config.h"
#include "client/widgets/ui_dialog_controller.h"
#include "lockstep/session/runner.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/model/kda.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/reward_game_config.h"
#include "sim/tables/versus_game_config.h"
#include "tests/client/client_pages.h"
#include "tests/client/screens/lobby_client.h"

namespace client {

// Whole rounds: lobby, match, battle, result, and the lobby again.
class JourneyTest : public LobbyClient {
  protected:
    explicit JourneyTest(std::string referee = "")
        : LobbyClient(
              {.AdminKey = "k", .Referee = std::move(referee), .BotsFrom = 0, .FillAfter = 300, .StartTimeout = 2000}) {
    }
    static std::shared_ptr<LobbyOptions> Options() {
        return std::make_shared<LobbyOptions>(LobbyOptions{"Hero", GameData::AvatarId(), GameData::SkinId});
    }
    bool Quickly(const std::function<bool()>& test, double seconds = 40) {
        App->DrawsPixels = false;
        for (double now = 0; now < seconds; now += 1 / 30.) {
            if (now > seconds - 0.1) App->DrawsPixels = true;
            App->Frame(1 / 30.);
            if (test()) return true;
        }
        return false;
    }
    static std::string BattlePanels() { // names of the visible ones
        std::string names;
        for (const char* layer :
             {"UIGame30", "UIGame32", "UIGame34", "UIGame35", "UIGame38", "UIGame40", "UIGame42", "UIGame45"})
            for (Object* panel : Any(layer)->Children())
                if (panel->IsActive()) names += panel->Name + " ";
        return names;
    }
    static sim::GameStatus Status() {
        const sim::Frame* frame = VorlanTools::GetFrame();
        return frame ? frame->GameStatus() : sim::GameStatus::Matching;
    }
};

// Offline battles run as fast as the machine can simulate them.
TEST_F(JourneyTest, OfflineBattlesLeadBackToTheHeroPage) {
    const int32_t hero = GameData::AvatarId(), skin = GameData::SkinId;
    const struct {
        const char* Name;
        std::function<void()> Enter;
        bool HasRobots;
    } roads[] = {
        {"robots", [&] { BattleNewbieData::JoinNewbieRoom("QuarryGame", hero, skin, 1, 1, 11, {}, Options()); }, true},
        {"training", [&] { BattleTrainData::JoinTrainRoom(hero, skin, 1, "", "", Options()); }, false},
        {"challenge", [&] { BattleChallengeData::JoinChallengeRoom("YardGame", Options()); }, false}};
    for (const auto& road : roads) {
        SCOPED_TRACE(road.Name);
        // As after a connection that was lost during the camera's flight.
        CameraFollow::NeedUpdate = BattleState::BarsShow = false;
        road.Enter();
        ASSERT_TRUE(Quickly([&] { return Status() == sim::GameStatus::Gaming; })) << Log;
        Quickly([] { return false; }, 5);
        Draw(road.Name);
        const sim::Frame& frame = *VorlanTools::GetFrame();
        EXPECT_TRUE(frame.Exists(CameraFollow::Self()));
        EXPECT_TRUE(CameraFollow::NeedUpdate && BattleState::BarsShow);
        int players = 0;
        for (auto [entity, avatar] : frame.All<sim::Avatar>()) players += avatar->UserId != 0;
        EXPECT_EQ(players > 1, road.HasRobots);
        EXPECT_EQ(UIWatchControl::GetHeadInfo(GameData::UserId()).Icon, hero * 100)
            << "the player's own picture, not a random one";
        EXPECT_EQ(frame.Get<sim::Knapsack>(CameraFollow::Self()).NoCostTacVal, road.Name == std::string("training"))
            << "throwables are unlimited in training";
        if (auto* training = Panel<UITrainControl>()) { // has no other end
            training->Owner().FindBelow("Exit")->Get<engine::Button>()->Click();
            EXPECT_TRUE(Until([] { return tests::Press(Localized("Common_Tips_Confirm")); }));
        } else {
            GameEvent::DispatchEvent("UIWatchControl_ToLobby");
        }
        ASSERT_TRUE(Until([&] { return Node("HeroView") != nullptr; })) << Log;
        Until([&] { return BattlePanels().empty(); }, 2000); // some close slowly
        EXPECT_EQ(BattlePanels(), "");
    }
}

TEST_F(JourneyTest, HeroesChallengesCanBeLeftForTheirPage) {
    for (const ChallengeLevelData& level : ChallengeLevelConfig::Instance().levels) {
        if (level.heroID == 0) continue; // the first lesson
        SCOPED_TRACE(level.map);
        BattleChallengeData::JoinChallengeRoom(level.map + "Game",
                                               std::make_shared<LobbyOptions>(LobbyOptions{"Challenge", 0, 0}));
        const auto isIntroduced = [] { return UINewbieControl::Find() && UINewbieControl::Find()->mask->IsActive(); };
        ASSERT_TRUE(Quickly([&] { return Status() == sim::GameStatus::Gaming && isIntroduced(); })) << Log;
        EXPECT_EQ(VorlanTools::GetFrame()->Get<sim::Avatar>(CameraFollow::Self()).AvatarId, level.heroID);
        Draw((level.map + "-introduction").c_str());
        UINewbieControl::Find()->OnMaskClick();
        Quickly([] { return false; }, 2);
        EXPECT_TRUE(BattleNewbieData::IsShowMove() && BattleNewbieData::IsShowAttack());
        LocalCommand::SendCommandSurrender();
        ASSERT_TRUE(Until([&] { return Node("PickView") != nullptr; })) << Log;
    }
}

// Unlike in other modes, the battle goes on for the other players.
TEST_F(JourneyTest, SurrenderInBountyAndFruitBattlesOpensTheLobby) {
    for (const char* map : {"Quarry", "Orchard"}) {
        SCOPED_TRACE(map);
        BattleNewbieData::JoinNewbieRoom(std::string(map) + "Game", GameData::AvatarId(), GameData::SkinId, 1, 3, 11,
                                         {}, Options());
        auto after = [&](int32_t ticks) {
            return Quickly([&] {
                const sim::Frame* frame = VorlanTools::GetFrame();
                return frame && frame->GameStatus() == sim::GameStatus::BanInteracting &&
                       frame->Number() - frame->Global()->GameBanInteractTick >= ticks;
            });
        };
        for (const int32_t ticks : {60, 180, 260, 340, 410}) { // the phases before the fight
            if (!std::getenv("PICTURES")) break;
            if (after(ticks)) Draw((std::string("23-") + map + std::to_string(ticks)).c_str(), 100);
        }
        ASSERT_TRUE(Quickly(
            [&] {
                if (Status() != sim::GameStatus::Gaming) return false;
                const auto* own = VorlanTools::GetFrame()->TryGet<sim::Avatar>(CameraFollow::Self());
                auto* body = VorlanTools::GetFrameVerified()->TryGet<sim::Damageable>(CameraFollow::Self());
                if (body) body->Health = body->MaxHealth; // the player must not die before surrendering is allowed
                return own && VorlanTools::GetFrame()->Number() > own->ForbiddenSurrenderTick;
            },
            90))
            << Log;
        // Death and respawn.
        const bool& isShown =
            map == std::string("Quarry") ? UIRewardWatchControl::IsShow : UIVersusWatchControl::IsShow;
        EXPECT_FALSE(isShown);
        auto isOut = [&] {
            sim::Frame& frame = *VorlanTools::GetFrameVerified();
            auto& health = frame.Get<sim::Damageable>(CameraFollow::Self());
            health.Health = health.ReplyHealth = frame.Get<sim::Avatar>(CameraFollow::Self()).FallHealth = 0;
            return isShown;
        };
        UISet::Show();
        Panel<UISet>()->OnLeaveRoom();
        EXPECT_TRUE(Until([] { return Panel<UIDialog>() != nullptr; }));
        EXPECT_TRUE(Quickly(isOut));
        ASSERT_TRUE(Panel<UIDialog>()) << "the question stays open";
        Panel<UIDialog>()->OnClickOkBtn(); // takes effect at the respawn
        ASSERT_TRUE(Until([&] { return IsInLobby() && IsFree("Play"); })) << Log;
    }
}

// The client changes its rules, so the server must not simulate the battle.
struct ShortJourneyTest : JourneyTest {
    ShortJourneyTest() : JourneyTest("none") {}
};

// Both modes with an end panel of their own: first the outcome, then everyone's points, then the rewards.
TEST_F(ShortJourneyTest, BountyAndFruitBattlesEndWithAllPoints) {
    const struct {
        const char *Queue, *Name;
        lockstep::PerScene<int32_t>* Duration;
        bool* Shows;
    } modes[] = {{"reward_single", "reward", &sim::RewardGameConfig::GameDuration, &UIRewardWatchControl::IsShow},
                 {"fruit_team", "versus", &sim::VersusGameConfig::GameDuration, &UIVersusWatchControl::IsShow}};
    for (const auto& mode : modes) {
        SCOPED_TRACE(mode.Name);
        auto draw = [&](const char* what) { Draw((std::string("24-") + mode.Name + what).c_str(), 100); };
        const int32_t duration = *mode.Duration;
        MatchUtils::SetModeByQueueName(mode.Queue);
        Press("Play");
        using sim::BirthConfig;
        ASSERT_TRUE(Until(
            [&] {
                BirthConfig::WaitTime1 = BirthConfig::BanWaitTime1 = BirthConfig::BanInteractTime1 = 1;
                return Status() == sim::GameStatus::Gaming;
            },
            60'000))
            << Log;
        std::set<std::pair<int32_t, int32_t>> kinds;
        for (const sim::PlayerData& player : BattleMatchData::Players) kinds.insert({player.Flag, player.AvatarId});
        EXPECT_EQ(kinds.size(), BattleMatchData::Players.size()) << "team-mates have different heroes";
        Wait(std::getenv("PICTURES") ? 20'000 : 3000);
        const bool isVersus = mode.Shows == &UIVersusWatchControl::IsShow;
        auto bring = [&](int32_t step) { // fruit: each player scores a little more than the one before
            int32_t points = 0;
            for (auto [entity, avatar] : VorlanTools::GetFrameVerified()->All<sim::Avatar>())
                VorlanTools::GetFrameVerified()->Get<sim::KdaRecord>(entity).CurrData.VersusScore += points += step;
        };
        if (isVersus) bring(2);
        ASSERT_TRUE(Until(
            [&] {
                *mode.Duration = 1; // its time is up; with a tie the next kill decides
                return Status() == sim::GameStatus::End;
            },
            120'000))
            << int(Status());
        *mode.Duration = duration;
        if (isVersus) bring(1); // after the end, so these don't count
        EXPECT_TRUE(Until([&] { return *mode.Shows; }));
        draw("-end");
        EXPECT_TRUE(Until([] { return Reads(GameData::UserName()); })) << "among the points";
        for (const sim::PlayerData& player : BattleMatchData::Players)
            EXPECT_EQ(UIWatchControl::GetHeadInfo(player.UserId).Icon, player.AvatarId * 100)
                << "the player's own picture";
        draw("-points-grow");
        Wait(std::getenv("PICTURES") ? 5000 : 100);
        draw("-points");
        auto* panel = mode.Shows == &UIRewardWatchControl::IsShow
                          ? static_cast<ModeEndPanel*>(Panel<UIRewardWatchControl>())
                          : Panel<UIVersusWatchControl>();
        ASSERT_TRUE(panel);
        if (isVersus) { // the points are also a panel of their own
            ASSERT_TRUE(Until([] { return Panel<UIVersusResult>() != nullptr; })) << Log;
            UIVersusResult& result = *Panel<UIVersusResult>();
            for (const auto& [team, score] :
                 {std::pair(result.blueTeam, result.blueScore), {result.redTeam, result.redScore}}) {
                std::vector<int> points;
                for (const auto* row : team->AllBelow<VersusResultItem>())
                    points.push_back(std::stoi(row->score->text));
                const std::string sum = std::to_string(std::accumulate(points.begin(), points.end(), 0));
                EXPECT_TRUE(Until([&] { return score->text == sum; })) << score->text << " is not " << sum;
            }
            result.ShowStatistics();
            draw("-statistics");
            result.statisticsControl->SetActive(false);
            const std::string names = BattlePanels();
            UIVersusResult::ShowEnd();
            EXPECT_EQ(BattlePanels(), names + "VersusResultNode ");
            UIVersusResult::Remove();
        }

        Server.Admin(R"({"On": "match 2", "Do": "refuse", "Code": 3, "Times": 1})");
        panel->OnLobbyClick();
        EXPECT_FALSE(*mode.Shows);
        ASSERT_TRUE(Until([&] { return *mode.Shows; })) << Log;
        EXPECT_TRUE(Reads(GameData::UserName())) << "the player can try again, and sees the points";
        panel->OnLobbyClick();
        ASSERT_TRUE(Until([&] { return Node("ResultView") != nullptr; }, 20'000)) << Log;
        Wait(std::getenv("PICTURES") ? 6000 : 100);
        draw("-result");
        Press(Node("ToChest")->IsActive() ? "ToChest" : "ToLobby");
        ASSERT_TRUE(Until([&] { return IsFree("Play"); })) << Log;
    }
    MatchUtils::SetModeByQueueName("battle_royale_single");
}

// A battle starts once its players have sent their join data, which doesn't depend on the frame rate.
TEST_F(JourneyTest, FourFramesASecondAreEnoughToEnterABattle) {
    Press("Play");
    ASSERT_TRUE(Until([&] { return VorlanTools::GetFrame() != nullptr; }, 20'000)) << Log;
    for (int i = 0; i < 60 && Status() == sim::GameStatus::Matching; ++i) {
        App->Frame(0.25);
        std::this_thread::sleep_for(std::chrono::milliseconds(250));
    }
    EXPECT_NE(Status(), sim::GameStatus::Matching) << Log;
    EXPECT_TRUE(Until([] {
        return UIWatchControl::GetHeadInfo(GameData::UserId()).Icon == GameData::AvatarId() * 100;
    })) << "the player's own picture";
}

TEST_F(JourneyTest, OnlineFromPlayToTheResult) {
    const std::string me = std::to_string(GameData::UserId());
    Server.Admin(R"({"Act": "give", "Items": "5,2,1201,1", "User": )" + me + "}");
    const auto improved = HttpManager::Instance().PostRequest("equipment/improve", R"({"id": 1})", true);
    const auto chosen =
        HttpManager::Instance().PostRequest("lobby/profile", R"({"boxSkinId": 2, "killEffectId": 6001})", true);
    ASSERT_TRUE(Until([&] { return improved.IsDone() && chosen.IsDone(); })) << Log;
    Press("Play");
    ASSERT_TRUE(Until([&] { return DuvSceneManager::Instance().CurrentSceneName().ends_with("Game"); }, 20'000)) << Log;
    Draw("05-loading");
    ASSERT_TRUE(Until([&] { return CameraFollow::Self() != lockstep::EntityHandle(); })) << Log;
    ASSERT_TRUE(Until([&] { return !LoadController::Instance().IsLoading(); }, 20'000)) << Log;
    Draw("06-start");
    ASSERT_TRUE(Until([&] { return Status() == sim::GameStatus::Gaming; }, 60'000)) << Log;
    Wait(3000);
    Draw("07-battle");
    const sim::Avatar own = VorlanTools::GetFrame()->Get<sim::Avatar>(CameraFollow::Self());
    EXPECT_EQ(own.UserId, GameData::UserId());
    // The player's equipment counts, and the server accepts the battle all the same.
    EXPECT_EQ(VorlanTools::GetFrame()->Resolve(own.EquipmentIds).Count(), 2);
    EXPECT_EQ(VorlanTools::GetFrame()->Get<sim::Personalize>(CameraFollow::Self()).DeathBoxSkinId, 2);
    EXPECT_EQ(VorlanTools::GetFrame()->Get<sim::Personalize>(CameraFollow::Self()).KillEffectId, 6001);

    ASSERT_TRUE(Until([&] { return VorlanTools::GetFrameVerified()->Number() > own.ForbiddenSurrenderTick; }, 30'000));

    // Surrender: the settings ask, the battle ends for the player, and the lobby shows the rewards.
    UISet::Show();
    Draw("32-settings-in-battle");
    Panel<UISet>()->OnLeaveRoom();
    Draw("28-leave");
    Panel<UIDialog>()->OnClickOkBtn();
    ASSERT_TRUE(Until([&] { return UIWatchControl::IsShow; })) << Log;
    Draw("27-out");
    ASSERT_TRUE(Until([&] { return Panel<UIWatchControl>()->failNode->IsActive(); })) << Log;
    Draw("27b-place");
    // Further taps on the place of the lobby button don't close the result.
    const glm::vec2 lobby = MiddleOf(*Panel<UIWatchControl>()->Owner().FindBelow("Lobby"));
    const auto tapUntil = [&](bool hasResult, int milliseconds) {
        const auto tap = [&] {
            TapAt(lobby);
            return (Node("ResultView") != nullptr) == hasResult;
        };
        return Until(tap, milliseconds);
    };
    ASSERT_TRUE(tapUntil(true, 20'000)) << Log;
    ASSERT_FALSE(tapUntil(false, 3000));
    Draw("10-result-of-battle");
    EXPECT_EQ(BattleResultData::SettlementPacket.UserId, GameData::UserId());
    Press(Node("ToChest")->IsActive() ? "ToChest" : "ToLobby");
    ASSERT_TRUE(Until([&] { return IsFree("Play"); })) << Log;
    Draw("11-lobby-again");
    EXPECT_FALSE(MatchManager::Network().IsConnected());
    EXPECT_EQ(VorlanTools::GetFrame(), nullptr);
    EXPECT_EQ(Log.find("IS ERROR"), Log.npos) << Log;

    // The next battle starts with a clean state.
    Press("Play");
    ASSERT_TRUE(Until([&] { return Status() == sim::GameStatus::Gaming; }, 60'000)) << Log;
    EXPECT_FALSE(UIWatchControl::IsShow);
    EXPECT_TRUE(CameraFollow::IsFollowSelf());
    Wait(3000);
    Draw("07-second-battle");
}

} // namespace client
