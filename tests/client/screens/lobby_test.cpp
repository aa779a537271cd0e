#include "client/effects/graphics_controller.h"
#include "client/effects/handheld_manager.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_result_data.h"
#include "client/screens/player_settings.h"
#include "client/screens/result_tasks.h"
#include "client/screens/ui_chat_item_view.h"
#include "client/screens/ui_lobby_control.h"
#include "client/screens/ui_match_join_lobby.h"
#include "client/screens/ui_set.h"
#include "client/setup/manager.h"
#include "client/tables/base_config.h"
#include "client/tables/lobby_asset_config.h"
#include "client/widgets/animation_controller.h"
#include "client/widgets/of_button.h"
#include "client/widgets/ui_money_view.h"
#include "engine/app/device.h"
#include "engine/reflect/register.h"
#include "engine/ui/input_field.h"
#include "tests/client/client_pages.h"
#include "tests/client/screens/lobby_client.h"

namespace client {

class LobbyTest : public LobbyClient {
  protected:
    void OpenChest() { // taps until all items have been shown
        ASSERT_TRUE(Until([&] { return Node("ChestView") != nullptr; })) << Log;
        Draw("33-chest");
        for (const char* next : {"Single", "Onward"}) {
            auto touch = [&] {
                if (!Shows(next)) Press("Scene");
                return Shows(next);
            };
            ASSERT_TRUE(Until(touch, 20'000)) << Log;
            Draw((std::string("33-chest-") + next).c_str());
            ASSERT_TRUE(Until([&] { return !Shows("Single"); })) << "continues without a tap";
            Draw((std::string("33-chest-") + next + "-later").c_str(), 1000);
        }
        EXPECT_TRUE(Shows("Card2"));
    }
};

TEST_F(LobbyTest, ShowsThePlayerAndLeadsToEveryPage) {
    EXPECT_EQ(TextOf("HeroName"), "Hedda");
    EXPECT_FALSE(TextOf("ModeName").empty());
    EXPECT_TRUE(GameData::BattleOpenPoisonTip) << "already in the first battle";
    EXPECT_EQ(Problems, "");
    Draw("03-lobby");

    Press("Hero");
    ASSERT_TRUE(Until([&] { return Node("Choose") != nullptr; })) << Log;
    Press("Next");
    ASSERT_TRUE(Until([&] { return IsFree("Choose"); })) << Log;
    Draw("03b-hero");
    Press("Choose");
    ASSERT_TRUE(Until([&] { return !IsFree("Choose"); })) << Log;
    EXPECT_NE(GameData::AvatarId(), 1001);
    Press("Back");
    ASSERT_TRUE(Until([&] { return Node("HeroView") == nullptr; })) << Log;
    Draw("03c-lobby-other-hero");

    Press("Mode");
    ASSERT_TRUE(Until([&] { return Node("PickView") != nullptr; })) << Log;
    Draw("03d-modes");
    EXPECT_FALSE(Shows("Slot2")) << "a mode for single players";
    EXPECT_TRUE(Until([] { return tests::Press("Crew of three"); }));
    ASSERT_TRUE(Until([&] { return Node("PickView") == nullptr; })) << Log;
    EXPECT_TRUE(Shows("Slot2"));
    MatchUtils::SetModeByQueueName("fruit_team");
    Manager::Scene().LoadScene("Lobby", {});
    ASSERT_TRUE(Until([&] { return IsFree("Play") && Shows("Slot4"); })) << Log;
    Draw("03e-five-places");
    const auto left = [&](const char* seat) { return MiddleOf(*Node(seat)).x < MiddleOf(*Node("Stand")).x; };
    EXPECT_EQ(left("Slot1") + left("Slot2") + left("Slot3") + left("Slot4"), 2) << "two on each side of the player";

    Press("Chat");
    ASSERT_TRUE(Until([&] { return Node("Words") != nullptr; })) << Log;
    for (const char* words :
         {"Hello", "Who comes along to the quarry? We need two more, and the evening is still young."}) {
        Write("Words", words);
        Press("Send");
        ASSERT_TRUE(Until([&] {
            return std::ranges::any_of(Node("List")->AllBelow<UIChatItemView>(),
                                       [&](auto* item) { return item->msgText->text == words; });
        })) << Log;
    }
    const std::vector<UIChatItemView*> lines = Node("List")->AllBelow<UIChatItemView>();
    const auto newest = std::ranges::min(lines, {}, [](auto* line) { return MiddleOf(line->Owner()).y; });
    EXPECT_TRUE(newest->msgText->text.starts_with("Who comes along"))
        << "the newest message is next to the input field";
    Press("Emote");
    ASSERT_TRUE(Until([&] { return Node("PickView") && Reads("Well played!"); })) << Log;
    Wait(1000); // rate limit for chat messages
    ASSERT_TRUE(tests::Press("Well played!"));
    ASSERT_TRUE(Until([&] { return Node("PickView") == nullptr; })) << Log;
    Wait(500);
    EXPECT_EQ(Node("World")->Get<engine::Image>()->sprite, "TabOn");
    Draw("03e-chat");
    Press("Back");

    Press("Settings");
    Draw("32-settings");
    EXPECT_TRUE(Panel<UISet>()->feedGemNode->IsActive());
    Panel<UISet>()->OnClickFeedbackBtn();
    ASSERT_TRUE(Until([&] { return Node("FeedbackView") != nullptr; })) << Log;
    Write("Words", "More harbours!");
    Draw("32b-feedback");
    Press("Send");
    ASSERT_TRUE(Until([&] { return Node("FeedbackView") == nullptr; })) << Log;
    Press("Settings");
    EXPECT_FALSE(Panel<UISet>()->feedGemNode->IsActive()) << "shown until the page has been open";
    for (auto action : {&UISet::OnLogOut, &UISet::OnDeleteAccount}) { // the second closes the settings
        (Panel<UISet>()->*action)();
        ASSERT_TRUE(Until([] { return Reads(Localized("Common_Tips_Cancel")); })) << Log;
        Draw(action == &UISet::OnLogOut ? "32c-logout" : "32d-delete");
        EXPECT_TRUE(tests::Press(Localized("Common_Tips_Cancel")));
        ASSERT_TRUE(Until([] { return !Reads(Localized("Common_Tips_Cancel")); })) << Log;
    }
    Press("JoinTeam");
    // The response may arrive before the first check.
    const auto isAnswered = [&] { return Reads(Localized("Together_Nobody")); };
    ASSERT_TRUE(Until([&] { return Shows("Waits") || isAnswered(); })) << Log;
    EXPECT_TRUE(isAnswered() || Node("List")->FindBelow("Content")->AllBelow<engine::Button>().empty())
        << "listed before the response";
    ASSERT_TRUE(Until(isAnswered)) << Log;
    Draw("30-friends");
    engine::Device::SetClipboard("Пас"); // three letters, but six bytes
    EXPECT_TRUE(tests::Press(Localized("Team_ByCode")));
    ASSERT_TRUE(Until([&] { return Panel<UIMatchJoinLobby>() != nullptr; })) << Log;
    EXPECT_EQ(Panel<UIMatchJoinLobby>()->teamCodeInputText->text, "") << "three letters are no team code";
    Draw("30-join-team");
    UIMatchJoinLobby::Hide();
    EXPECT_EQ(Problems, "");

    const int32_t user = GameData::UserId();
    Press("Settings");
    Panel<UISet>()->OnDeleteAccount();
    EXPECT_TRUE(Until([] { return tests::Press(Localized("Common_Tips_Confirm")); }));
    ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
    Press("Guest");
    ASSERT_TRUE(Until([&] { return IsFree("Play"); })) << Log;
    EXPECT_NE(GameData::UserId(), user) << "the account wasn't deleted";
}

TEST_F(LobbyTest, SettingsApplyAtOnceAndAreSaved) {
    const std::string language = BaseConfig::languageKey();
    Press("Settings");
    ASSERT_TRUE(Until([&] { return Any("Quality0") != nullptr; }));
    Wait(500); // after its opening animation
    EXPECT_FALSE(Any("JoinMic")) << "there is no voice chat";
    const Object& sounds = *Any("Sound");
    Tap(*sounds.Find("Slider"));
    EXPECT_NEAR(PlayerSettings::SoundVolume(), 0.5f, 0.05f);
    Tap(*sounds.Find("Switch"));
    EXPECT_FALSE(PlayerSettings::OpenSound());
    Tap(*Any("Quality0"));
    EXPECT_TRUE(GraphicsController::Instance().AutoOptimize);
    Tap(*Any("Vibration"));
    EXPECT_FALSE(PlayerSettings::OpenHandled());
    EXPECT_TRUE(HandheldManager::OpenHandheld) << "applied when the settings open again";

    const auto openLanguages = [&] {
        Tap(*Any("Language"));
        ASSERT_TRUE(Until([&] { return Any("Languages") != nullptr; }));
        Wait(500);
    };
    ASSERT_NO_FATAL_FAILURE(openLanguages());
    Draw("31-languages");
    PressEscape();
    EXPECT_TRUE(Until([&] { return !Any("Languages"); }));
    ASSERT_TRUE(Any("Quality0")) << "Escape closes only the list of languages";
    ASSERT_NO_FATAL_FAILURE(openLanguages());
    Tap(tests::FindText("Español")->Owner());
    Tap(*Any("Apply"));
    EXPECT_TRUE(Until([&] { return Reads("Vibración"); }));
    EXPECT_EQ(Node("Me")->Find("Level")->Get<engine::Text>()->text.find("Nivel "), 0) << "below the settings";
    EXPECT_EQ(Node("Season")->Find("Count")->Get<engine::Text>()->text, "Temporada");
    BaseConfig::SetLanguageKey(language);

    UISet::Hide();
    ASSERT_TRUE(Until([&] { return !Any("Quality0"); }));
    Press("Settings");
    EXPECT_TRUE(Any("Quality0")->Find("Mark")->IsActive());
    EXPECT_FALSE(Any("Vibration")->Get<OfButton>()->IsOn());
    EXPECT_FALSE(HandheldManager::OpenHandheld);
    EXPECT_FALSE(Any("Sound")->Find("Switch")->Get<OfButton>()->IsOn());
    EXPECT_EQ(Problems, "");
}

TEST_F(LobbyTest, UpgradesAHeroForCoinsAndEnergy) {
    Press("Hero");
    ASSERT_TRUE(Until([&] { return IsFree("Upgrade"); })) << Log;
    Press("Upgrade");
    ASSERT_TRUE(Until([&] { return Reads("enough coins"); })) << "a new player has none";
    Press("Yes");
    EXPECT_FALSE(Within([&] { return Node("OfferView") == nullptr; }, 500));
    EXPECT_EQ(GameData::HeroLevel, 1);

    Server.Admin(R"({"Act": "give", "Items": "1,250,3,15", "User": )" + std::to_string(GameData::UserId()) + "}");
    Manager::Scene().LoadScene("Lobby", {});
    ASSERT_TRUE(Until([&] {
        return Node("Upgrade") == nullptr && IsFree("Play") && Shows("Gold") && TextOf("Gold") == "250";
    })) << Log;
    Press("Hero");
    ASSERT_TRUE(Until([&] { return IsFree("Upgrade"); })) << Log;
    Draw("03f-upgrade");
    Press("Upgrade");
    ASSERT_TRUE(Until([&] { return Node("OfferView") != nullptr; })) << Log;
    Draw("03g-upgrade-offer", 300);
    Press("Yes");
    ASSERT_TRUE(Until([&] { return GameData::HeroLevel == 2; })) << Log;
    EXPECT_TRUE(Until([] { return Reads("Raise a hero to level 2  <sprite=Gem> 10"); })) << "the reward of a task";
    Press("Back");
    // The upgrade cost 200 coins, but a beginner's first task paid 100.
    EXPECT_TRUE(Until([&] { return Shows("Gold") && TextOf("Gold") == "150"; })) << TextOf("Gold");
    EXPECT_EQ(Log.find("stack traceback"), Log.npos) << Log;
}

TEST_F(LobbyTest, LongMessagesStayLonger) {
    Press("Chest"); // there is none yet
    ASSERT_TRUE(Until([] { return Reads("Stars for your next chest"); })) << Log;
    EXPECT_FALSE(Within([] { return !Reads("Stars for your next chest"); }, 2500)) << "two seconds are too short";
    EXPECT_TRUE(Until([] { return !Reads("Stars for your next chest"); })) << Log;
}

TEST_F(LobbyTest, ScriptTasksOfALobbyEndWithIt) {
    auto& scripts = *LuaManager::Instance().LuaEnv();
    scripts.Run(R"(
        local Event = require "Event"
        Woken, Closed = "", ""
        local function Begin(name, run)
            run(function()
                local over <close> = Event.Defer(function() Closed = Closed .. name end)
                Event.Sleep(300)
                Woken = Woken .. name
            end)
        end
        Begin("lobby ", function(fn) Event.Run({}, fn) end)
        Begin("game ", Event.RunDetached))");
    Manager::Scene().LoadScene("Lobby", {});
    auto told = [&](const char* name) { return scripts.Global(name).As<std::string>(); };
    EXPECT_TRUE(Until([&] { return told("Closed") == "lobby game "; })) << told("Closed") << Log;
    EXPECT_EQ(told("Woken"), "game ");
}

// Scripts can also read the team room's data.
TEST_F(LobbyTest, ScriptsCanLookUpUsers) {
    auto& scripts = *LuaManager::Instance().LuaEnv();
    scripts.Run(R"(
        local team, own = Manager.LobbyTeamUtils, GameData.UserId
        Told = team:GetPlayerById(own).Id .. team.CustomData.port
        team.LobbyService:GetChatUserAsync(own, function(user) Told = Told .. " " .. user.UserName end)
        team.LobbyService:GetUserStatesAsync({ own }, function(all) Told = Told .. " " .. #all end))");
    const auto told = [&] { return scripts.Global("Told").As<std::string>(); };
    const auto has = [&](const std::string& what) { return told().find(" " + what) != std::string::npos; };
    EXPECT_TRUE(Until([&] { return has("1") && has(GameData::UserName()); })) << told();
}

TEST_F(LobbyTest, InvalidResponsesDontBreakTheLobby) {
    for (const char* how : {R"("rubbish")", R"("rubbish", "Text": "null")", R"("rubbish", "Text": "[]")",
                            R"("rubbish", "Text": "{\"success\": true, \"data\": {}}")", R"("empty")", R"("cut")"}) {
        Server.Admin(std::string(R"({"On": "/v1/client/lobby/profile", "Do": )") + how + "}");
        Manager::Scene().LoadScene("Lobby", {});
        Wait(400);
        EXPECT_TRUE(Until([&] { return IsFree("Play") && TextOf("Name") == GameData::UserName(); })) << how << Log;
    }
    EXPECT_EQ(Log.find("stack traceback"), Log.npos) << Log;
}

TEST_F(LobbyTest, ANewDayBringsAGift) {
    Wait(500); // until the server knows that the tutorial is skipped
    End();     // otherwise a pending request of the lobby might fetch the gift
    Server.Admin(R"({"Act": "skip", "Ms": 86400000})");
    Begin();
    ASSERT_TRUE(Until([&] { return Shows("Day7"); })) << Log;
    Draw("36-present");
    Press("Take");
    ASSERT_TRUE(Until([] { return Reads("x50"); })) << Log;
    Draw("36b-present-taken");
    EXPECT_TRUE(Until([&] { return TextOf("Gold") == "50"; })) << TextOf("Gold");

    Server.Admin(R"({"Act": "skip", "Ms": 86400000})");                          // as during a battle
    engine::Settings::SetInt("Season_" + std::to_string(GameData::UserId()), 1); // the player knows a former season
    auto options = std::make_shared<LobbyOptions>();
    options->view = "Result";
    Manager::Scene().LoadScene("Lobby", common::Value(options));
    ASSERT_TRUE(Until([&] { return Node("ResultView") && Shows("ToLobby"); })) << Log;
    Press("ToLobby");
    ASSERT_TRUE(Until([&] { return Shows("Day7"); })) << Log;
    EXPECT_TRUE(Node("Day1")->FindBelow("Mark")->IsActive()) << "taken on the first day";
    Draw("36c-present-after-battle");
    EXPECT_FALSE(Within([] { return Reads(" has begun"); }, 500)) << "one thing at a time";
    PressEscape(); // the gift stays
    ASSERT_TRUE(Until([&] { return Node("DailyView") == nullptr && Reads(" has begun"); })) << Log;
    Draw("36d-new-season");
    EXPECT_TRUE(tests::Press(Localized("Common_Tips_Confirm")));
    EXPECT_TRUE(Until([] { return !Reads(" has begun"); })) << Log;
    EXPECT_TRUE(Node("Tasks")->FindBelow("Badge")->IsActive());

    options->view = "Challenge"; // the gift isn't offered again, above the challenges
    Manager::Scene().LoadScene("Lobby", common::Value(options));
    ASSERT_TRUE(Until([&] { return Node("PickView") != nullptr; })) << Log;
    Wait(500);
    EXPECT_EQ(Node("DailyView"), nullptr);
    EXPECT_EQ(Log.find("stack traceback"), Log.npos) << Log;
}

TEST_F(LobbyTest, AnInvalidInvitationDoesntStopTheNextRequests) {
    auto& scripts = *LuaManager::Instance().LuaEnv();
    scripts.Run(R"(
        local Friends = require "Friends"
        Asked = ""
        Friends.AddRequest(1, function() error "no such room" end)
        Friends.AddRequest(2, function() Asked = "next" end))");
    EXPECT_TRUE(Until([&] { return scripts.Global("Asked").As<std::string>() == "next"; })) << Log;
}

TEST_F(LobbyTest, TestersCanOpenResultsAndChestsWithoutABattle) {
    UILobbyControl::Instance->OnClickTestEnterResult();
    ASSERT_TRUE(Until([&] { return Node("ResultView") && Shows("ToChest"); })) << Log;
    Draw("10c-result-of-guide");
    PressKey(SDL_SCANCODE_RETURN);
    ASSERT_NO_FATAL_FAILURE(OpenChest());
    PressEscape(); // closes the page "All yours!"
    ASSERT_TRUE(Until([&] { return Node("ChestView") == nullptr; })) << Log;
    EXPECT_EQ(Log.find("stack traceback"), Log.npos) << Log;
}

// A battle that the server has settled: the screen counts up from the values before it, and leads to the chest.
TEST_F(LobbyTest, ShowsABattlesRewardsAndOpensItsChest) {
    const int32_t me = GameData::UserId();
    BattleResultData::SelfFlag = 1;
    BattleResultData::GameResult = {};
    const int32_t heroes[] = {1002, 1001, 1003};
    for (int i = 0; i < 3; ++i) {
        BattlePlayerResult& player = BattleResultData::GameResult.Players.emplace_back();
        player.Id = i == 1 ? me : 50 + i;
        player.Name = i == 1 ? GameData::UserName() : i ? "Vega" : "Bruno";
        player.AvatarId = heroes[i];
        player.SkinId = heroes[i] * 100 + 1;
        player.TeamId = 1;
        player.TeamRank = 1;
        player.SelfRank = 1;
        player.KillNum = 3 + i;
        player.SurviveTime = 3750;
        player.TotalHarmVal = 1200;
    }
    BattleMatchData::LastModeData = GameModeAssetConfig::GetModeData(2);
    wire::SettlePlayerPacket& settled = BattleResultData::SettlementPacket;
    settled = {.UserId = me,
               .Stars = 3,
               .PassExp = 40,
               .GainedCrateIds = {602201},
               .MissionChangeData = {{1, 1}, {2, 4}, {3, 5}}};
    // Pending requests of the lobby bring other values, so these are set when it has closed.
    GameEvent::RegEvent("Lobby_Unloaded_Event", this, [](const GameEvent::Args&) {
        GameData::SetResultLuaData(
            R"({"TaskList": [{"Id": 1, "Progress": 1}, {"Id": 2, "Progress": 2}, {"Id": 3, "Progress": 2}], "MasteryScore": 20, "Stamina": 10, "SeasonLevel": 1})");
    });

    auto options = std::make_shared<LobbyOptions>();
    options->view = "Result";
    Manager::Scene().LoadScene("Lobby", common::Value(options));
    ASSERT_TRUE(Until([&] { return Node("ResultView") != nullptr; })) << Log;
    GameEvent::UnRegAllEvent(this);
    ASSERT_TRUE(Until([&] { return Node("ResultView")->FindBelow("Season")->IsActiveInScene(); })) << Log;
    ASSERT_TRUE(Until([&] { return TextOf("SeasonNumber") == "+40" && Node("Task2")->IsActive(); })) << Log;
    Wait(800);
    Draw("10-result");
    const auto tasks = Node("ResultView")->AllBelow<UIResultTaskItem>();
    const auto isShown = [](const UIResultTaskItem* each) { return each->animationController->Owner().IsActive(); };
    EXPECT_TRUE(std::ranges::all_of(tasks, isShown));
    EXPECT_TRUE(Until([&] { return tasks[0]->doneHook->IsActive(); })) << "the second one is done, and comes first";
    EXPECT_FALSE(tasks[1]->doneHook->IsActive());
    EXPECT_TRUE(Node("Won")->IsActive());
    EXPECT_EQ(TextOf("LeftName"), "Bruno");
    EXPECT_TRUE(Node("ToChest")->IsActive());
    EXPECT_FALSE(Node("ToLobby")->IsActive());
    Press("Statistics");
    Draw("10b-statistics");
    EXPECT_TRUE(Shows("Table"));
    PressEscape();
    EXPECT_TRUE(Until([&] { return !Shows("Table"); }));
    LobbyAssetConfig::Instance().evaluateUrl = "https://example.org/rate";
    LobbyAssetConfig::Instance().evaluateGameCount = 1;
    Press("ToChest");
    ASSERT_TRUE(Until([&] { return Node("ResultView") == nullptr && IsFree("Play"); })) << Log;
    ASSERT_TRUE(Until([] { return Reads(Localized("Rating_Ask")); })) << "after a good battle" << Log;
    Draw("10d-rating");
    EXPECT_TRUE(tests::Press(Localized("Common_Tips_Cancel")));
    LobbyAssetConfig::Clear();

    // The server doesn't know this battle, so an admin request adds its chests.
    for (int i = 0; i < 2; ++i) Server.Admin(R"({"Act": "chest", "User": )" + std::to_string(me) + "}");
    Manager::Scene().LoadScene("Lobby", {});
    ASSERT_TRUE(Until([&] { return IsFree("Play") && Node("Chest")->FindBelow("Badge")->IsActive(); })) << Log;
    Press("Chest");
    ASSERT_NO_FATAL_FAILURE(OpenChest());
    int opened = 0;
    for (; Node("ChestView"); ++opened) { // further ones open without a tap; a chest may hold another one
        Press("Onward");
        ASSERT_TRUE(Until([&] { return !Shows("Onward"); })) << Log;
        ASSERT_TRUE(Until([&] { return !Node("ChestView") || Shows("Onward"); })) << Log;
    }
    EXPECT_GE(opened, 2);
    ASSERT_TRUE(Until([&] { return IsFree("Play"); })) << Log;
    EXPECT_FALSE(Node("Chest")->FindBelow("Badge")->IsActive());
    // The displayed coins rise only when the flying ones arrive.
    const int32_t gold = UIMoneyView::GetValue(0);
    EXPECT_GT(gold, 0);
    EXPECT_LT(std::stoi(TextOf("Gold")), gold);
    Draw("34-gold", 700);
    EXPECT_TRUE(Until([&] { return TextOf("Gold") == std::to_string(gold); })) << Log;
    EXPECT_EQ(Log.find("stack traceback"), Log.npos) << Log;
}

} // namespace client
