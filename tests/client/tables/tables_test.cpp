// Loading and look-ups of the client's tables, with test data.
#include <gtest/gtest.h>
#include <unistd.h>

#include "client/framework/game_data.h"
#include "client/framework/game_event.h"
#include "client/framework/time_utils.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/avatar_level_asset_config.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/buff_asset_config.h"
#include "client/tables/effect_asset_config.h"
#include "client/tables/emote_asset_config.h"
#include "client/tables/guide_asset_config.h"
#include "client/tables/item_config.h"
#include "client/tables/item_display_asset_config.h"
#include "client/tables/lobby_asset_config.h"
#include "client/tables/multilingual_asset_config.h"
#include "client/tables/newbie_asset_config.h"
#include "client/tables/prize_config.h"
#include "client/tables/prop_asset_config.h"
#include "client/tables/prop_skin_asset_config.h"
#include "client/tables/season_asset_config.h"
#include "client/tables/store_asset_config.h"
#include "client/tables/task_asset_config.h"
#include "common/errors.h"
#include "common/task.h"
#include "engine/app/input.h"
#include "engine/app/settings.h"
#include "engine/scene/template.h"
#include "tests/client/tables/table_of.h"
#include "tests/client/use_content.h"

using namespace client;
using tests::TableOf;
using Ints = std::vector<int32_t>;

namespace {

template <class Call>
std::string ErrorOf(Call call) {
    try {
        call();
    } catch (const std::exception& error) {
        return error.what();
    }
    return "";
}

struct Tables : testing::Test {
    Tables() {
        engine::Settings::Open(testing::TempDir() + std::to_string(getpid()) + "tables_settings.json");
        engine::Settings::Clear();
    }
    ~Tables() override { // restores the game's own tables
        TimeUtils::SetClock({});
        engine::Settings::Clear();
        BaseConfig::SetInstance(engine::ReadData<BaseConfig>(BaseConfig::Path));
        tests::ClearTables();
    }
};

TEST_F(Tables, LoadOnceAndCallBackEachCallerOnce) {
    int calls = 0;
    BuffAssetConfig::LoadAssetConfig([&] { ++calls; });
    BuffAssetConfig::LoadAssetConfig([&] { ++calls; });
    BuffAssetConfig::Instance(); // loads synchronously in the meantime
    for (int i = 0; i < 2000 && calls < 2; ++i) common::MainThread::Pump();
    EXPECT_EQ(calls, 2);
    BuffAssetConfig::LoadAssetConfig([&] { ++calls; });
    EXPECT_EQ(calls, 3);
}

TEST_F(Tables, RebuildTheirIndexForANewTable) {
    BuffAssetConfig::SetInstance(TableOf<BuffAssetConfig>(R"({"buffs": [{"id": 1, "desc": "old"}]})"));
    EXPECT_EQ(BuffAssetConfig::Instance().GetBuffData(1).desc, "old");
    EXPECT_EQ(BuffAssetConfig::Instance().GetBuffData(2).id, 0);
    BuffAssetConfig::SetInstance(TableOf<BuffAssetConfig>(R"({"buffs": [{"id": 1, "desc": "new"}]})"));
    EXPECT_EQ(BuffAssetConfig::Instance().GetBuffData(1).desc, "new");
}

TEST_F(Tables, ReportDuplicateKeysWithTheirField) {
    BuffAssetConfig::SetInstance(TableOf<BuffAssetConfig>(R"({"buffs": [{"id": 7}, {"id": 7}, {"id": 8}]})"));
    const BuffAssetConfig& table = BuffAssetConfig::Instance();
    EXPECT_EQ(ErrorOf([&] { table.GetBuffData(7); }),
              "An item with the same key has already been added. Key: 7 (BuffAssetConfig.buffs.id)");
    EXPECT_EQ(table.GetBuffData(7).id, 7); // entries before the duplicate remain
}

TEST_F(Tables, FailedLookupsHaveSpecificErrors) {
    NewbieAssetConfig::SetInstance({});
    EXPECT_EQ(ErrorOf([] { NewbieAssetConfig::Instance().GetTargetData(9); }), "NewbieTargetData not found, id:9");
    EmoteAssetConfig::SetInstance(TableOf<EmoteAssetConfig>(R"({"emotes": [{"id": 1, "isDefault": true}]})"));
    EXPECT_EQ(ErrorOf([] { EmoteAssetConfig::DefaultEmoteIds(); }), "default emote count less than 6");
    EXPECT_THROW(EffectAssetConfig::Instance().GetEffectData(-1), common::KeyNotFoundError);
    EXPECT_THROW(BattleAssetConfig::Instance().GetIntegralSpriteByRank(7), common::ArgumentOutOfRangeError);
}

TEST_F(Tables, TextsFollowTheLanguage) {
    BaseConfig::SetInstance(TableOf<BaseConfig>(R"({"languages": [{"type": "xx", "key": "RU"}],
        "openLanguages": [{"languageKey": "EN"}, {"languageKey": "ES"}, {"languageKey": "RU", "isLock": true}]})"));
    MultilingualAssetConfig::SetInstance(TableOf<MultilingualAssetConfig>(R"({"multilingual": [
        {"key": "Hi", "languages": [{"languageKey": "DEFAULT", "content": "Hello"}, {"languageKey": "ES", "content": "Hola"}]},
        {"key": "Odd", "languages": [{"languageKey": "ES", "content": "Raro"}]}]})"));
    EXPECT_EQ(BaseConfig::languageKey(), "EN");        // the device's language isn't available
    EXPECT_EQ(BaseConfig::GetLanguageKey("xx"), "EN"); // a locked language isn't available either
    EXPECT_EQ(BaseConfig::OpenLanguages().size(), 2u);
    std::string heard;
    GameEvent::RegEvent("Change-Language-Event", this,
                        [&](const auto&) { heard += MultilingualAssetConfig::GetContentByKey("Hi"); });
    EXPECT_EQ(MultilingualAssetConfig::GetContentByKey("Hi"), "Hello");
    EXPECT_EQ(MultilingualAssetConfig::GetContentByKey("Odd"), "Odd");
    BaseConfig::SetLanguageKey("ES");
    GameEvent::UnRegAllEvent(this);
    EXPECT_EQ(heard, "Hola");
    EXPECT_EQ(MultilingualAssetConfig::GetContentByKey("Odd"), "Raro");
    EXPECT_EQ(MultilingualAssetConfig::Instance().GetContent("Hi"), "Hola");
    EXPECT_EQ(MultilingualAssetConfig::GetContentByKey("None"), "None");
    EXPECT_EQ(MultilingualAssetConfig::GetContentByKey(""), "");
    EXPECT_EQ(engine::Settings::GetText("Current-Language-Key_5"), "ES");
}

TEST_F(Tables, TextsDifferForTouchAndKeyboard) {
    MultilingualAssetConfig::SetInstance(TableOf<MultilingualAssetConfig>(R"({"multilingual": [
        {"key": "Go_Keys", "languages": [{"languageKey": "DEFAULT", "content": "Press [Q]"}]},
        {"key": "Go", "languages": [{"languageKey": "DEFAULT", "content": "Tap"}]}]})"));
    std::string heard;
    GameEvent::RegEvent("Change-Language-Event", this,
                        [&](const auto&) { heard += MultilingualAssetConfig::GetContentByKey("Go") + " "; });
    for (const bool isByTouch : {true, true, false}) engine::Input::SetUsesTouch(isByTouch);
    GameEvent::UnRegAllEvent(this);
    EXPECT_EQ(heard, "Tap Press Q ");
    EXPECT_EQ(MultilingualAssetConfig::GetContentByKey("[A]lex"), "[A]lex") << "a player's name, not a text";
}

TEST_F(Tables, GuideStepsRequireStars) {
    GuideAssetConfig::SetInstance(TableOf<GuideAssetConfig>(
        R"({"openGuide": true, "guideList": [{"key": "A"}, {"key": "B"}, {"key": "C", "openStars": 5}]})"));
    GuideAssetConfig::SetCompleteIds("", false);
    EXPECT_EQ(GuideAssetConfig::CurrType(), "A");
    GuideAssetConfig::SetCompleteIds("100", false);
    GameData::TotalStars = 3;
    EXPECT_EQ(GuideAssetConfig::Type(), "A");
    EXPECT_EQ(GuideAssetConfig::CurrType(), "B");
    EXPECT_FALSE(GuideAssetConfig::IsEnd());
    GuideAssetConfig::SetIndex(101, true);
    EXPECT_EQ(GuideAssetConfig::NextType(), "");
    EXPECT_TRUE(GuideAssetConfig::IsEnd());
    GameData::TotalStars = 5;
    EXPECT_EQ(GuideAssetConfig::CurrType(), "C");
    EXPECT_TRUE(GuideAssetConfig::IsBefore("C", true));
    GuideAssetConfig::SetCompleteIds("100", true);
    EXPECT_TRUE(GuideAssetConfig::IsCompleted("C"));
    GameData::TotalStars = 0;
}

TEST_F(Tables, EmoteSelectionsAreStoredPerUser) {
    EmoteAssetConfig::SetInstance(TableOf<EmoteAssetConfig>(R"({"emotes": [
        {"id": 1, "isDefault": true, "itemId": 11}, {"id": 2, "isDefault": true, "itemId": 12},
        {"id": 3, "isDefault": true, "itemId": 13}, {"id": 4, "isDefault": true, "itemId": 14},
        {"id": 5, "isDefault": true, "itemId": 15}, {"id": 6, "isDefault": true, "itemId": 16},
        {"id": 7, "isDefault": true, "itemId": 17}]})"));
    EXPECT_EQ(EmoteAssetConfig::GetEmotes(0), (Ints{1, 2, 3, 4, 5, 6}));
    for (const char* wrong : {"", "1,2,3", "1,2,3,4,5,x"}) EXPECT_FALSE(EmoteAssetConfig::SetEmotes(wrong, 0)) << wrong;
    EXPECT_TRUE(EmoteAssetConfig::SetEmotes("7, 6,5,4,3,2", 0));
    EXPECT_EQ(EmoteAssetConfig::GetEmotes(0), (Ints{7, 6, 5, 4, 3, 2}));
    EXPECT_EQ(EmoteAssetConfig::GetId(17), 7);
    EXPECT_EQ(EmoteAssetConfig::GetId(99), 0);
}

TEST_F(Tables, LongNamesAreCutAtCapitals) {
    for (auto [name, cut] : {std::pair("Alexander", "Alexander"),
                             {"MaximilianBartholomew", "Maximilian"},
                             {"abcdefghijklmnopqrst", "abcdefghijklmno"},
                             {"Abcdefghijklmnopqrst", "Abcdefghijklmno"},
                             {"abcdefghijklmnoPqr", "abcdefghijklmno"}})
        EXPECT_EQ(AvatarAssetConfig::TrimName(name, 15), cut);
}

TEST_F(Tables, EffectsDifferBySkin) {
    EffectAssetConfig::SetInstance(TableOf<EffectAssetConfig>(R"({"effects": [{"Id": 5}, {"Id": 50}, {"Id": 70}],
        "effectList": [{"Id": 5, "effectId": 50, "effectBySkinList": [{"skinId": 7, "effectId": 70}]}]})"));
    EXPECT_EQ(EffectAssetConfig::GetEffect(5, 7).Id, 70);
    EXPECT_EQ(EffectAssetConfig::GetEffect(5, 8).Id, 50);
    EXPECT_EQ(EffectAssetConfig::GetNeEffectId(6, 7), 6);
}

TEST_F(Tables, PropsHaveLevelsAndSkins) {
    PropAssetConfig::SetInstance(TableOf<PropAssetConfig>(R"({"bottleVolumes": [50, 100, 150, 200]})"));
    for (auto [heals, level] : {std::pair(30, 1), {50, 1}, {51, 2}, {200, 4}, {250, 4}})
        EXPECT_EQ(PropAssetConfig::GetBottleVolumeLevel(heals), level) << heals;
    PropSkinAssetConfig::SetInstance(TableOf<PropSkinAssetConfig>(R"({
        "propSkins": [{"id": 1, "isDefault": true, "itemId": 9}, {"id": 2}],
        "skins": [{"id": 11, "skinIds": "1100,1101", "typeKey": "Guns"}, {"id": 22, "skinIds": "2203", "typeKey": "All"}]})"));
    EXPECT_EQ(PropSkinAssetConfig::AssemblyPropSkins("1101,7,2203"), "11,1101,22,2203");
    EXPECT_EQ(PropSkinAssetConfig::AssemblyPropSkins(""), "");
    EXPECT_EQ(PropSkinAssetConfig::DefaultSkinIds(), (Ints{2}));
    EXPECT_EQ(PropSkinAssetConfig::GetSkinId(9), 1);
    EXPECT_EQ(PropSkinAssetConfig::TypeList(), (std::vector<std::string>{"All", "Guns"}));
    EXPECT_EQ(PropSkinAssetConfig::GetSkinList("All")->size(), 2u);
    EXPECT_EQ(PropSkinAssetConfig::GetSkinList("None"), nullptr);
}

TEST_F(Tables, LevelBonusesAddUp) {
    LevelSteps steps;
    steps.numDesc = {1, 0.5f, 3, 0.25f};
    EXPECT_EQ(steps.Value(0), 0);
    EXPECT_EQ(steps.Value(2), 500);
    EXPECT_EQ(steps.ChangeValue(2, 3), 250);
    steps.numDesc = {1, 0.5f, 3};
    EXPECT_THROW(steps.Value(3), common::ArgumentOutOfRangeError);

    AvatarLevelAssetConfig::SetInstance(TableOf<AvatarLevelAssetConfig>(R"({
        "levels": [{"avatarId": 1, "level": 1, "skillId": 5}, {"avatarId": 1, "level": 2, "otherSkillId": 6}],
        "skillList": [{"id": 5, "appendixIds": "8,9"}],
        "appendixList": [{"id": 8, "numDesc": "2,1"}, {"id": 9, "numDesc": "2,3"}]})"));
    EXPECT_EQ(AvatarLevelAssetConfig::GetNextLevelChangeSkillIds(1, 1), (Ints{5, 5})); // once for each bonus that grows
    EXPECT_EQ(AvatarLevelAssetConfig::GetNextLevelUnlockSkillIds(1, 1), (Ints{6}));
    EXPECT_EQ(AvatarLevelAssetConfig::GetNextLevelUnlockSkillIds(1, 2), Ints());
    EXPECT_THROW(AvatarLevelAssetConfig::GetList(2), common::KeyNotFoundError);
}

TEST_F(Tables, StarsUnlockLobbyModules) {
    LobbyAssetConfig::SetInstance(TableOf<LobbyAssetConfig>(R"({
        "masteryList": [{"id": 1, "score": 50, "prizeStr": "{\"1001\": 4}"}, {"id": 2, "score": 100},
                        {"id": 3, "score": 300, "prizeStr": "{\"1001\": 5}"}],
        "milestonesList": [{"id": 1, "totalNum": 10}, {"id": 2, "totalNum": 20, "moduleId": 3}, {"id": 3, "totalNum": 30}],
        "moduleList": [{"id": 3, "type": "Task"}],
        "achievementRateList": [{"id": 1, "total": 100}, {"id": 2, "total": 200}, {"id": 3, "total": 300}],
        "sevenList": [7, 8]})"));
    for (auto [score, level] : {std::pair(49, 0), {50, 1}, {99, 1}, {100, 2}, {1000, 3}})
        EXPECT_EQ(LobbyAssetConfig::GetLevel(score), level) << score;
    EXPECT_EQ(LobbyAssetConfig::GetMasteryGiftIds(100, 1001), (Ints{4}));
    EXPECT_FALSE(LobbyAssetConfig::CheckModuleIsOpen(19, ModuleType::Task));
    EXPECT_TRUE(LobbyAssetConfig::CheckModuleIsOpen(20, ModuleType::Task));
    EXPECT_TRUE(LobbyAssetConfig::CheckModuleIsOpen(0, ModuleType::Fruit));
    EXPECT_EQ(LobbyAssetConfig::GetStarList(20, true), (Ints{1, 2}));
    EXPECT_EQ(LobbyAssetConfig::GetLastMilestonesTotalNum(1, true), 0);
    for (auto [value, coins] : {std::pair(5, 6), {15, 16}, {25, 28}, {35, 38}})
        EXPECT_EQ(LobbyAssetConfig::GetMilestonesSeasonMCoin(value), coins);
    EXPECT_EQ(LobbyAssetConfig::GetNextAchievementRateData(150).id, 2);
    EXPECT_EQ(LobbyAssetConfig::GetNextAchievementRateData(300).id, 3);
    EXPECT_EQ(LobbyAssetConfig::GetLastAchievementRateData(250).id, 1);
    EXPECT_TRUE(LobbyAssetConfig::GetLastAchievementRateData(100).IsNull());
    EXPECT_EQ(LobbyAssetConfig::GetSevenPrizeId(2), 8);
    EXPECT_EQ(LobbyAssetConfig::GetSevenPrizeId(3), 0);
}

TEST_F(Tables, StoreOffersHaveATimeRange) {
    TimeUtils::SetClock([] { return int64_t(1000) * 1000; });
    StoreAssetConfig::SetInstance(TableOf<StoreAssetConfig>(R"({
        "productList": [{"id": 1, "productId": "p1"}, {"id": 2, "productId": "p2"}],
        "saleTabList": [{"id": 1, "isShow": true, "type": "Free"}, {"id": 2, "isShow": true, "type": "WeaponSkin"}],
        "chestTabList": [{"id": 1, "isShow": true}, {"id": 2, "isShow": true, "endTime": 1000}, {"id": 3},
                         {"id": 4, "isShow": true, "startTime": 1001}, {"id": 5, "isShow": true, "endTime": 999}],
        "packTabList": [{"id": 1, "attachments": "101,2,1.5,102,1,1"}, {"id": 2}]})"));
    EXPECT_EQ(StoreAssetConfig::ProductStr(), "p1,p2");
    EXPECT_EQ(StoreAssetConfig::SaleSmallList().at(0)->id, 1);
    EXPECT_EQ(StoreAssetConfig::SaleBigList().at(0)->id, 2);
    Ints chests;
    for (const auto* chest : StoreAssetConfig::Chest2List()) chests.push_back(chest->id);
    EXPECT_EQ(chests, (Ints{1, 2}));
    EXPECT_EQ(StoreAssetConfig::GetChest(3)->id, 3);
    EXPECT_EQ(StoreAssetConfig::GetChest(9), nullptr);
    EXPECT_EQ(StoreAssetConfig::GetPack(1)->attachmentList.at(0).scale, 1.5f);
    EXPECT_EQ(StoreAssetConfig::GetTipKey("x"), "x");
    StoreAssetConfig::SetInstance(TableOf<StoreAssetConfig>(R"({"packTabList": [{"id": 1, "attachments": "101,2"}]})"));
    EXPECT_THROW(StoreAssetConfig::GetPack(1), common::ArgumentOutOfRangeError);
}

TEST_F(Tables, SeasonsAndTasksFollowTheClock) {
    auto at = [](int64_t seconds) { TimeUtils::SetClock([seconds] { return seconds * 1000; }); };
    PrizeConfig::SetInstance(TableOf<PrizeConfig>(R"({"moneyList": [501, 502], "prizeList": [
        {"id": 1, "itemId": 10, "num": 100}, {"id": 2, "itemId": 10, "num": 50}, {"id": 3, "itemId": 20, "num": 1}]})"));
    SeasonAssetConfig::SetInstance(TableOf<SeasonAssetConfig>(R"({"startTime": 100, "endTime": 200, "levelList": [
        {"id": 1, "level": 1, "freePrizeId": 1, "paidPrizeId": 3, "cost": 5}, {"id": 2, "level": 2, "freePrizeId": 2, "paidPrizeId": 3, "cost": 6, "isStage": true},
        {"id": 3, "level": 3, "freePrizeId": 3, "paidPrizeId": 3, "cost": 7}]})"));
    for (auto [now, isOn] : {std::pair(100, false), {101, true}, {200, false}, {201, true}}) {
        at(now);
        EXPECT_EQ(SeasonAssetConfig::InSeason(), isOn) << now;
    }
    at(350);
    EXPECT_EQ(SeasonAssetConfig::Index(), 3);
    EXPECT_EQ(SeasonAssetConfig::EndTime(), 400) << "the next seasons are as long as the first one";
    auto sums = [](const std::vector<SeasonBuyAssetData>& list) {
        Ints all;
        for (const auto& each : list) all.insert(all.end(), {each.itemId, each.value});
        return all;
    };
    EXPECT_EQ(sums(SeasonAssetConfig::GetFreeBuyLevelList(0, 3)), (Ints{10, 150, 20, 1}));
    EXPECT_EQ(sums(SeasonAssetConfig::GetPaidBuyLevelList(2, 3, false)), (Ints{20, 3}));
    EXPECT_EQ(sums(SeasonAssetConfig::GetPaidBuyLevelList(2, 3, true)), (Ints{20, 1}));
    EXPECT_EQ(SeasonAssetConfig::GetToLevelCost(1, 3), 13);
    EXPECT_TRUE(SeasonAssetConfig::GetNextStage(2).IsNull());
    EXPECT_EQ(PrizeConfig::GetMoneyType(502), 1);
    EXPECT_EQ(PrizeConfig::GetMoneyId(2), -1);

    TaskAssetConfig::SetInstance(TableOf<TaskAssetConfig>(R"({"dailyRefreshHour": 4,
        "tasks": [{"id": 1, "rewards": "1001,5,1002"}], "stages": [{"id": 1, "type": "Daily", "count": 4}]})"));
    constexpr int64_t Day = 86400;
    for (auto [hour, next] : {std::pair(5, Day + 4 * 3600), {3, int64_t(4 * 3600)}}) {
        at(hour * 3600);
        EXPECT_EQ(TaskAssetConfig::DailyRefreshTime2(), next);
    }
    EXPECT_EQ(TaskAssetConfig::GetData(1).RewardCount(), 1);
    EXPECT_EQ(TaskAssetConfig::GetStageCount(TaskType::Daily), 4);
    EXPECT_EQ(TaskAssetConfig::GetStageCount(TaskType::Season), 0);
}

TEST_F(Tables, ItemsFallBackToTheirFirstSprite) {
    ItemConfig::SetInstance(TableOf<ItemConfig>(R"({"headIconItemIds": [5, 6], "items": [
        {"id": 1, "type": "HERO", "tId": 9, "sprites": [{"type": "Default", "sprite": "Coin"}, {"type": "Store", "sprite": "Gem"}]},
        {"id": 2, "type": "HERO", "tId": 9}]})"));
    EXPECT_EQ(ItemConfig::GetData(1).GetAssetRef(ItemSpriteType::Info)->Path, "Coin");
    EXPECT_EQ(ItemConfig::GetData(1).GetAssetRef(ItemSpriteType::Store)->Path, "Gem");
    EXPECT_EQ(ItemConfig::GetSprite(2, ItemSpriteType::Info), nullptr);
    EXPECT_EQ(ItemConfig::GetDataByTId(9).id, 1);
    EXPECT_TRUE(ItemConfig::GetDataByTId(0).IsNull());
    EXPECT_EQ(ItemConfig::GetItems(ItemType::GOLD), nullptr);
    for (auto [index, item] : {std::pair(-1, 5), {1, 6}, {2, 5}}) EXPECT_EQ(ItemConfig::GetHeadIconItemId(index), item);

    ItemDisplayAssetConfig::SetInstance(TableOf<ItemDisplayAssetConfig>(
        R"({"itemDisplayList": [{"id": 1, "attachments": "101,2,102,5", "prizes": "301,10%,302,90%"}]})"));
    const ItemDisplayData& display = ItemDisplayAssetConfig::GetItemDisplay(1);
    EXPECT_EQ(display.attachmentList.at(1).num, 5);
    EXPECT_EQ(display.prizeList.at(1).desc, "90%");
}

} // namespace
