#include <SDL.h>

#include "client/net/battle_match_data.h"
#include "client/net/battle_result_data.h"
#include "client/setup/manager.h"
#include "client/tables/base_config.h"
#include "client/tables/emote_asset_config.h"
#include "client/tables/item_config.h"
#include "client/tables/store_asset_config.h"
#include "client/widgets/scroll_rect_ex.h"
#include "client/widgets/ui_scroll_control.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "engine/ui/canvas.h"
#include "engine/ui/rectangle.h"
#include "tests/client/client_pages.h"
#include "tests/client/net/friend.h"
#include "tests/client/screens/lobby_client.h"

// Heroes, season rewards, chests and the player's items, tested by touch.
namespace client {

class StoreTest : public LobbyClient {
  protected:
    void SetUp() override {
        LobbyClient::SetUp();
        if (const char* language = std::getenv("PICTURE_LANGUAGE")) BaseConfig::SetLanguageKey(language);
    }
    // The centre of an element, as fractions of the screen from its upper left corner.
    static glm::vec2 PlaceOf(const Object& object) {
        const engine::Box2 box = engine::BoxOf(object);
        const glm::vec2 at = engine::LocalToScreen(object, (box.Min + box.Max) * 0.5f);
        return {at.x / float(engine::Screen::Width()), 1 - at.y / float(engine::Screen::Height())};
    }
    static void Touch(uint32_t what, glm::vec2 at) {
        SDL_Event event{};
        event.type = what;
        event.tfinger.fingerId = 1;
        event.tfinger.x = at.x;
        event.tfinger.y = at.y;
        SDL_PushEvent(&event);
    }
    static constexpr int NewPanelDelay = 500; // ms until a panel accepts a tap where the last one was
    void Tap(const Object* object) {
        ASSERT_NE(object, nullptr) << Log;
        const glm::vec2 at = PlaceOf(*object);
        Touch(SDL_FINGERDOWN, at);
        Wait(40);
        Touch(SDL_FINGERUP, at);
        Wait(320); // buttons ignore double taps
    }
    void Tap(const char* name) {
        ASSERT_TRUE(Until([&] { return Shows(name); })) << name << Log;
        Wait(NewPanelDelay);
        Tap(Node(name));
    }
    Object* Around(const std::string& words) { // the button with these words
        for (auto* text : Any("MainUINode")->AllBelow<engine::Text>())
            if (text->IsLive() && text->text.starts_with(words))
                if (auto* button = text->Owner().GetAbove<engine::Button>()) return &button->Owner();
        return nullptr;
    }
    void TapOn(const std::string& words) {
        ASSERT_TRUE(Until([&] { return Around(words) != nullptr; })) << words << Log;
        Wait(NewPanelDelay);
        Tap(Around(words));
    }
    void Give(const std::string& items) {
        Server.Admin(R"({"Act": "give", "Items": ")" + items + R"(", "User": )" + std::to_string(GameData::UserId()) +
                     "}");
        Return();
    }
    void Return() { // reloads the lobby, as after a battle
        Manager::Scene().LoadScene("Lobby", {});
        Wait(500);
        ASSERT_TRUE(Until([&] { return IsFree("Play"); })) << Log;
        Wait(300);
    }
    void TearDown() override { EXPECT_EQ(Log.find("stack traceback"), Log.npos) << Log; }
};

TEST_F(StoreTest, CoinsBuyAHero) {
    Give("1,1600,2,60");
    Draw("50-lobby");
    Tap("Store");
    for (const char* page : {"TODAY", "SKINS", "WEAPONS", "SUPPLIES", "HEROES"}) {
        TapOn(page);
        Draw((std::string("51-store-") + page).c_str(), 300);
    }
    TapOn("Ilmari");
    ASSERT_TRUE(Until([] { return Reads("Not enough coins: <sprite=Coin> 900 more"); })) << Log;
    TapOn("Cancel");
    TapOn("Marit");
    TapOn("Cancel");
    TapOn("Marit");
    Draw("51b-offer", 300);
    TapOn("Buy");
    ASSERT_TRUE(Until([&] { return Node("ChestView") && TextOf("ChestView/Name") == "Marit"; }))
        << "a new hero is presented" << Log;
    Draw("51c-bought", 1500);
    Tap("Scene");
    Draw("51d-new-hero", 2500);
    ASSERT_TRUE(Until([&] { return Node("HeroView") && Reads("She sets lobster pots"); }))
        << "the new hero can be chosen" << Log;
    Tap("Back");
    ASSERT_TRUE(Until([&] { return Node("ShelfView") == nullptr && TextOf("Gold") == "100"; })) << Log;

    // Heroes that the player doesn't own can be looked at, but not chosen.
    Tap("Hero");
    ASSERT_TRUE(Until([&] {
        if (Node("HeroView") && TextOf("HeroView/Name") != "Osvald") Tap("HeroView/Next");
        return Node("HeroView") && TextOf("Choose/Price") == "1500";
    })) << Log;
    Draw("52-next-hero", 1000);
    Tap("Choose");
    ASSERT_TRUE(Until([] { return Reads("Not enough coins"); })) << Log;
    TapOn("Cancel");
    Tap("Previous");
    ASSERT_TRUE(Until([&] {
        return TextOf("HeroView/Name") != "Osvald" && TextOf("Choose/Label") == "CHOOSE" && !Shows("Choose/Price");
    })) << Log;
    Tap("Choose");
    ASSERT_TRUE(Until([] { return GameData::AvatarId() == 1005; })) << Log;
}

TEST_F(StoreTest, APriceMayHaveTwoCurrencies) {
    const int32_t marit = StoreAssetConfig::GetHero(5)->costId;
    for (AssetStoreCostData& cost : StoreAssetConfig::Instance().costList)
        if (cost.id == marit) {
            cost.type2 = StoreCostType::Energy;
            cost.value2 = 20;
        }
    Give("1,1600");
    Tap("Store");
    TapOn("HEROES");
    Draw("51e-two-currencies", 300);
    TapOn("Marit");
    ASSERT_TRUE(Until([] { return Reads("Not enough energy: <sprite=Bolt> 20 more"); })) << Log;
    TapOn("Cancel");
    Tap("Back");
    Give("3,20");
    Tap("Store");
    TapOn("HEROES");
    TapOn("Marit");
    Draw("51f-two-currencies", 300);
    const std::vector<engine::Text*> texts = Node("OfferView")->FindBelow("Cost")->AllBelow<engine::Text>();
    ASSERT_EQ(texts.size(), 2u);
    EXPECT_EQ(texts[0]->text + " " + texts[1]->text, "1500 20");
    StoreAssetConfig::Clear();
}

TEST_F(StoreTest, APageKeepsItsScrollPosition) {
    Tap("Me");
    Tap("Tab3");
    Wait(500);
    auto* list = Node("ShelfView")->GetBelow<ScrollRectEx>();
    for (int i = 0; i <= 10; ++i) {
        Touch(i == 0 ? SDL_FINGERDOWN : SDL_FINGERMOTION, {0.4f, 0.8f - float(i) * 0.05f});
        Wait(16);
    }
    Wait(200);
    Touch(SDL_FINGERUP, {0.4f, 0.3f});
    ASSERT_TRUE(Until([&] { return list->Velocity == glm::vec2(0); }));
    const float offset = list->Offset();
    ASSERT_GT(offset, 100);
    TapOn("SMG: Gilded");
    ASSERT_TRUE(Until([&] { return Node("OfferView") && Reads("It waits in a chest"); })) << Log;
    TapOn("Back");
    Wait(200);
    EXPECT_NEAR(list->Offset(), offset, 1);
}

TEST_F(StoreTest, AChestFromTheStoreOpensAtOnceAndLeadsBackThere) {
    // An older chest is waiting.
    Server.Admin(R"({"Act": "chest", "User": )" + std::to_string(GameData::UserId()) + "}");
    Return();
    Tap("Store");
    TapOn("Sailor's chest");
    ASSERT_TRUE(Until([&] { return Node("ChestView") != nullptr; })) << Log;
    ASSERT_TRUE(Until([&] { return Shows("Hint"); })) << Log;
    Draw("51c-free-chest");
    Press("ChestView/Back");
    bool isPlayShown = false;
    ASSERT_TRUE(Until([&] {
        isPlayShown |= Shows("Play");
        return Around("Sailor's chest") != nullptr;
    })) << Log;
    EXPECT_FALSE(isPlayShown) << "the next tap would start a match";
    Draw("51d-tomorrow", 300);
    EXPECT_TRUE(Reads("Again in")) << "one a day is free";
}

// Until the player owns everything that chests hold. Then the store doesn't sell them any more.
TEST_F(StoreTest, ChestsPromiseSomethingNewOnlyWhileTheyHoldIt) {
    Give("602203,40");
    auto& scripts = *LuaManager::Instance().LuaEnv();
    scripts.Run(R"(
        local Event, Account, Store = require "Event", require "Account", require "Store"
        Told, Opened = "", 0
        Event.RunDetached(function()
            repeat
                local isPromised = Store.Chances(602203):find "Gift" ~= nil
                local opened = assert(Account.Post("chest/open", { chestId = 602203 }, true))
                local isNew = true
                for _, item in ipairs(opened.items) do
                    if item.itemId == PrizeConfig.GetMoneyId(1) and item.count == 10 then isNew = false end
                end
                if isNew ~= isPromised then Told = "wrong" end
                Account.SetProfile(opened.profile)
                Opened = Opened + 1
            until not isNew
            if Told == "" then Told = "right" end
        end))");
    ASSERT_TRUE(Until([&] { return scripts.Global("Told").As<std::string>() != ""; }, 20'000)) << Log;
    EXPECT_EQ(scripts.Global("Told").As<std::string>(), "right");
    EXPECT_GT(scripts.Global("Opened").As<int>(), 10);
    Tap("Store");
    ASSERT_TRUE(Until([&] { return Around("Sailor's chest") != nullptr; })) << Log;
    Draw("51g-nothing-new", 300);
    EXPECT_EQ(Around("Chest of the deep"), nullptr);
    EXPECT_EQ(Around("Sailor's kit"), nullptr);
    Tap("Back");
    Give("100500,1"); // a hero, whose skin is in chests, too
    Tap("Store");
    EXPECT_TRUE(Until([&] { return Around("Chest of the deep") != nullptr; })) << Log;
}

TEST_F(StoreTest, ABoughtPassShowsThePrizesOfAllLevelsBefore) {
    Give("2,200");
    HttpManager::Instance().PostRequest("season/level", R"({"level": 4})", true);
    Wait(500);
    Return();
    Tap("Season");
    Tap("Pass");
    ASSERT_TRUE(Until([] { return Reads("Now, for your levels:"); })) << "before the player pays" << Log;
    EXPECT_TRUE(Reads("With all 30 levels:"));
    Draw("57-pass", 300);
    TapOn("Buy");
    ASSERT_TRUE(Until([&] { return Shows("Card3") && Shows("Onward"); })) << Log;
    Draw("57b-pass-bought", 500);
    Tap("Onward");
    ASSERT_TRUE(Until([&] { return Shows("SeasonView") && Shows("Yours"); })) << Log;
}

TEST_F(StoreTest, TheResultExplainsEachReward) {
    Server.Admin(R"({"Act": "battle", "Rank": 1, "Kills": 5, "Ms": 150000, "User": )" +
                 std::to_string(GameData::UserId()) + "}");
    auto show = [&](int team, const char* picture) {
        BattleResultData::SelfFlag = 1;
        BattleResultData::GameResult = {};
        const int32_t heroes[] = {1002, 1001, 1003, 1004, 1005};
        for (int i = 0; i < team; ++i) {
            const bool isMe = i == team / 2;
            BattlePlayerResult& player = BattleResultData::GameResult.Players.emplace_back();
            player.Id = isMe ? GameData::UserId() : 50 + i;
            player.Name = isMe ? GameData::UserName() : "Vega";
            player.AvatarId = isMe ? 1001 : heroes[i];
            player.SkinId = player.AvatarId * 100 + 1;
            player.TeamId = 1;
            player.TeamRank = player.SelfRank = 1;
            player.KillNum = 5;
            player.SurviveTime = 4500;
            player.TotalHarmVal = 2210;
        }
        BattleMatchData::LastModeData = GameModeAssetConfig::GetModeData(team > 1 ? 2 : 1);
        BattleResultData::SettlementPacket = {.UserId = GameData::UserId(),
                                              .Stars = 3,
                                              .PassExp = 58,
                                              .GainedCrateIds = {602202},
                                              .MissionChangeData = {{1, 1}, {2, 5}, {25, 1}}};
        auto options = std::make_shared<LobbyOptions>();
        options->view = "Result";
        Manager::Scene().LoadScene("Lobby", common::Value(options));
        ASSERT_TRUE(Until([&] { return Shows("SeasonNumber"); })) << Log;
        Wait(2500);
        Draw(picture);
        EXPECT_TRUE(Reads("The battle")) << Log;
        Press("ToChest");
        ASSERT_TRUE(Until([&] { return Node("ChestView") != nullptr; })) << Log;
        Press("Back");
        ASSERT_TRUE(Until([&] { return IsFree("Play"); })) << Log;
    };
    ASSERT_NO_FATAL_FAILURE(show(1, "55-result-alone"));
    ASSERT_NO_FATAL_FAILURE(show(3, "55b-result-three"));
    ASSERT_NO_FATAL_FAILURE(show(5, "55c-result-five"));
}

TEST_F(StoreTest, IdlePlayersReadWhyTheyGetNoCoins) {
    const std::string me = std::to_string(GameData::UserId());
    BattleResultData::SelfFlag = 1;
    BattleResultData::GameResult = {};
    BattlePlayerResult& own = BattleResultData::GameResult.Players.emplace_back();
    own.Id = GameData::UserId();
    own.Name = GameData::UserName();
    own.AvatarId = 1001;
    own.SkinId = 100101;
    own.TeamId = 1;
    own.SelfRank = own.TeamRank = 9;
    own.SurviveTime = 1800;
    BattleMatchData::LastModeData = GameModeAssetConfig::GetModeData(1);
    BattleResultData::SettlementPacket = {};
    BattleResultData::SettlementPacket.PassExp = 20;
    const auto fight = [&](bool hits) {
        Server.Admin(R"({"Act": "skip", "Ms": 60000})");
        Server.Admin(R"({"Act": "battle", "Rank": 9, "Kills": )" + std::to_string(hits) + R"(, "Ms": 60000, "User": )" +
                     me + "}");
    };
    for (int i = 0; i < 10; ++i) fight(true); // the first battles always pay
    for (const bool hasFought : {true, false}) {
        fight(hasFought);
        auto options = std::make_shared<LobbyOptions>();
        options->view = "Result";
        Manager::Scene().LoadScene("Lobby", common::Value(options));
        ASSERT_TRUE(Until([&] { return Shows("SeasonNumber"); })) << Log;
        Draw(hasFought ? "55d-result-ninth" : "55e-result-idle", 1500);
        EXPECT_EQ(Reads(Localized("Result_Idle")), !hasFought);
        Press("ToLobby");
        ASSERT_TRUE(Until([&] { return IsFree("Play"); })) << Log;
    }
}

TEST_F(StoreTest, AChallengeIsPaidOnceAndOfferedOnce) {
    Tap("Challenge");
    ASSERT_TRUE(Until([] { return Reads("<sprite=Coin> 200"); })) << Log;
    Server.Admin(R"({"On": "/v1/client/lobby/profile", "Do": "delay", "Ms": 300, "Times": 0})");
    const common::Task<std::string> won = HttpManager::Instance().PostRequest("challenge/collection/1", "", true);
    ASSERT_TRUE(Until([&] { return won.IsDone(); })) << Log;
    auto options = std::make_shared<LobbyOptions>();
    options->view = "Challenge";
    Manager::Scene().LoadScene("Lobby", common::Value(options));
    ASSERT_TRUE(Until([&] { return !Node("PickView"); })) << Log;
    ASSERT_TRUE(Until([&] { return Node("PickView") && Reads(Localized("Challenge_Yard")); })) << Log;
    EXPECT_FALSE(Reads("<sprite=Coin> 200"));
    Draw("55f-challenges");
    const auto isClosed = [&] {
        if (Node("PickView")) PressEscape(); // ignored in the first second
        return !Node("PickView");
    };
    ASSERT_TRUE(Until(isClosed)) << Log;
    EXPECT_TRUE(Until([&] { return TextOf("Gold") == "200"; })) << Log;
}

TEST_F(StoreTest, SeasonLevelsCanBeBought) {
    Give("2,60");
    Server.Admin(R"({"Act": "stars", "Stars": 9, "User": )" + std::to_string(GameData::UserId()) + "}");
    Return();
    Tap("Season");
    ASSERT_TRUE(Until([&] { return Reads("9/15"); })) << Log;
    Draw("53-season", 1000);
    TapOn("Level 2\n");
    TapOn("Buy");
    ASSERT_TRUE(Until([&] { return Reads(", LEVEL 2"); })) << Log;
    Draw("53b-next-level", 1000);
    Tap("Back");
    // The prize of level 3.
    ASSERT_TRUE(Until([&] { return Node("Season")->FindBelow("Amount")->Get<engine::Text>()->text == "5"; })) << Log;

    Give("2,9000");
    HttpManager::Instance().PostRequest("season/level", R"({"level": 30})", true);
    Wait(500);
    Return();
    Draw("53c-season-done-lobby");
    Tap("Season"); // its rewards can still be looked at
    ASSERT_TRUE(Until([&] { return Reads(", LEVEL 30"); })) << Log;
    Draw("53d-season-done", 1000);
}

TEST_F(StoreTest, ANewSeasonIsAnnouncedAndCancelsAnOpenPurchase) {
    Give("2,60");
    Server.Admin(R"({"Act": "stars", "Stars": 9, "User": )" + std::to_string(GameData::UserId()) + "}");
    Return();
    Tap("Season");
    ASSERT_TRUE(Until([&] { return Reads("9/15"); })) << Log;
    TapOn("Level 5\n");
    for (int weeks = 0; weeks < 4; weeks += 2) Server.Admin(R"({"Act": "skip", "Ms": 1209600000})");
    Host().NotifyScripts("Late_Answer", {"", R"({"success": true, "data": [1]})"}); // refreshes the profile
    ASSERT_TRUE(Until([&] { return Reads("0/15"); })) << Log;
    TapOn("Buy");
    EXPECT_TRUE(Until([&] { return Reads("This can't be bought now."); })) << Log;
    Return();
    ASSERT_TRUE(Until([&] { return Shows("Day7"); })) << Log;
    PressEscape(); // closes the daily gifts
    EXPECT_TRUE(Until([&] { return Reads("the last season's pass has ended"); })) << Log;
}

TEST_F(StoreTest, TheProfileChangesNameLooksGearAndSquad) {
    Give("5,10,1201,1,803007,1,803008,1,1,600");
    Server.Admin(R"({"Act": "stars", "Stars": 9, "User": )" + std::to_string(GameData::UserId()) + "}");
    Return();
    Tap("Me");
    Draw("54-me", 600);
    Tap(Node("ShelfView")->FindBelow("Item"));
    ASSERT_TRUE(Until([&] { return Node("NameView") != nullptr; })) << Log;
    Write("Words", " Jo ");
    Press("Ok");
    ASSERT_TRUE(Until([&] { return !Node("NameView") && Around("Jo"); })) << Log;

    Tap("Tab2");
    Draw("54b-looks", 300);
    TapOn("Corvin");
    EXPECT_TRUE(Until([] { return GameData::AvatarItemId == ItemConfig::GetHeadIconItemId(1); })) << Log;
    TapOn("Ash");
    EXPECT_TRUE(Until([] { return Reads("It waits in a chest"); })) << Log;

    Tap("Tab3");
    Draw("54c-gear", 300);
    TapOn("Oilskin coat");
    TapOn("Improve");
    EXPECT_TRUE(Until([] { return Reads("Level 1"); })) << Log;
    for (const char* page : {"Tab4", "Tab5", "Tab6"}) {
        Tap(page);
        Draw((std::string("54d-") + page).c_str(), 300);
    }
    EXPECT_TRUE(Reads("9/12"));
    Tap("Tab5");
    TapOn("Marit");
    EXPECT_TRUE(Until([] { return Reads("0/120"); })) << "all levels of any hero";
    Draw("54d-mastery", 300);
    Node("PickView")->FindBelow("Back")->Get<engine::Button>()->Click();

    Server.Admin(R"({"Act": "battle", "Rank": 9, "Kills": 1, "Ms": 60000, "User": )" +
                 std::to_string(GameData::UserId()) + "}"); // founding a squad requires a battle
    Tap("Tab1");
    TapOn("Squad");
    TapOn("Create a squad");
    TapOn("Buy");
    TapOn("Sign 2");
    ASSERT_TRUE(Until([&] { return Node("NameView") != nullptr; })) << Log;
    EXPECT_TRUE(Reads(Localized("Name_Hint")));
    Draw("54e-squad-name");
    Write("Words", "Night watch");
    Press("Ok");
    ASSERT_TRUE(Until([] { return Reads(Localized("Squad_Join")); })) << Log;
    Draw("54e-squad");
    Node("PickView")->FindBelow("Back")->Get<engine::Button>()->Click();
    ASSERT_TRUE(Until([&] { return !Node("PickView"); })) << Log;
    Draw("54f-in-a-squad");
    TapOn("Night watch"); // the card that was named "Squad"
    TapOn("Leave the squad");
    ASSERT_TRUE(Until([] { return Reads("“Night watch” ends"); }))
        << "leaving needs a confirmation, as founding costs coins" << Log;
    Draw("54g-leave-squad");
    TapOn("Leave");
    EXPECT_TRUE(Until([] { return Reads("Create a squad"); })) << Log;
}

TEST_F(StoreTest, AMemberRemovedFromASquadFindsOthers) {
    const tests::SignedIn leader = tests::SignInAsGuest(Server.BaseUrl());
    auto ask = [&](const std::string& path, const std::string& body) {
        engine::SendWeb({.Url = Server.BaseUrl() + "/v1/client/squad/" + path,
                         .Method = "POST",
                         .Headers = {{"Authorization", "Bearer " + leader.AccessToken}},
                         .Body = body})
            .Wait();
    };
    const std::string user = std::to_string(leader.PlayerId);
    Server.Admin(R"([{"Act": "give", "Items": "1,2000", "User": )" + user +
                 R"(}, {"Act": "battle", "Rank": 9, "Kills": 1, "Ms": 60000, "User": )" + user + "}]");
    ask("found", R"({"name": "Night watch"})");
    Tap("Me");
    Tap("Tab1");
    TapOn("Squad");
    TapOn("Night watch");
    ASSERT_TRUE(Until([] { return Reads(Localized("Squad_Join")); })) << Log;
    ask("remove", R"({"userId": )" + std::to_string(GameData::UserId()) + "}");
    Node("PickView")->FindBelow("Back")->Get<engine::Button>()->Click();
    ASSERT_TRUE(Until([&] { return !Node("PickView"); })) << Log;
    TapOn("Night watch"); // the client doesn't know of the removal yet
    ASSERT_TRUE(Until([] { return Reads("Create a squad"); })) << Log;

    ask("leave", "{}");
    ask("found", R"({"name": "Day watch"})"); // reuses the id of the old one
    Node("PickView")->FindBelow("Back")->Get<engine::Button>()->Click();
    ASSERT_TRUE(Until([&] { return !Node("PickView"); })) << Log;
    TapOn("Squad");
    TapOn("Day watch");
    EXPECT_TRUE(Until([] { return Reads(Localized("Squad_Join")); })) << Log;
}

TEST_F(StoreTest, AnEmoteReplacesAnotherInTheWheel) {
    Give("803007,1,803008,1");
    auto scroll = [&] { // down to the emotes
        auto* list = Any("MainUINode")->GetBelow<UIScrollControl>();
        list->ToIndex(list->GetCount() - 1, 0);
        Wait(1300);
    };
    Tap("Me");
    Tap("Tab2");
    Wait(300);
    scroll();
    TapOn("Hello!");
    ASSERT_TRUE(Until([&] { return Node("PickView") != nullptr; })) << Log;
    auto* all = Node("PickView")->GetBelow<UIScrollControl>();
    ASSERT_TRUE(Until([&] { return all->GetCount() == 8; })) << Log;
    all->ToIndex(7, 0);
    Wait(1300);
    TapOn("Forward!");
    EXPECT_TRUE(Until([] { return EmoteAssetConfig::GetEmotes(0)[0] == 8; })) << Log;
}

} // namespace client
