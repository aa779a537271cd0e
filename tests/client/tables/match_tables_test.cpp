#include <gtest/gtest.h>

#include "client/framework/game_setting.h"
#include "client/tables/game_mode_asset_config.h"
#include "client/tables/match_queue_config.h"
#include "tests/client/tables/table_of.h"
#include "tests/client/use_content.h"

using namespace client;

namespace {

struct MatchQueues : testing::Test {
    ~MatchQueues() override { tests::ClearTables(); }
};
using GameModes = MatchQueues;

TEST_F(MatchQueues, AreFoundByNameAndNodesAreNumbered) {
    auto table = tests::TableOf<MatchQueueConfig>(R"({
        "matchQueues": [{"id": 7, "queueName": "a", "customData": "x,,y"}, {"id": 8, "queueName": "b"}],
        "serverNodes": [{"name": "one", "id": 7}, {"name": "two", "id": 7, "isLock": true}, {"name": "three"}]})");
    MatchQueueConfig::SetInstance(table);
    EXPECT_EQ(MatchQueueConfig::GetMatchQueueData("a").customDataList, (std::vector<std::string>{"x", "", "y"}));
    EXPECT_TRUE(MatchQueueConfig::GetMatchQueueData("c").IsNull());
    EXPECT_EQ(table.GetMatchQueueData(8).queueName, "b");
    EXPECT_EQ(MatchQueueConfig::AllNodes()[2].id, 3);
    EXPECT_EQ(MatchQueueConfig::DefaultUnLockNames(), (std::vector<std::string>{"one", "three"}));
    for (auto [ms, level] : {std::pair(99, 0), {100, 1}, {299, 1}, {300, 2}})
        EXPECT_EQ(MatchQueueConfig::GetMsLevel(ms), level) << ms;

    for (const char* server : {"http://127.0.0.1:8100", "https://127.0.0.1"}) {
        GameSetting::SetServerUrl(server);
        EXPECT_EQ(MatchQueueConfig::AllNodes()[0].lobbyUrl, server) << "the server address has changed";
    }
    GameSetting::SetServerUrl("");
    EXPECT_EQ(MatchQueueConfig::AllNodes()[0].lobbyUrl, "");
}

TEST_F(GameModes, LockedModesAreHiddenAndScoresAreCalculated) {
    auto table = tests::TableOf<GameModeAssetConfig>(R"({
        "modes": [{"isLock": true, "id": 1, "queueName": "a"}, {"id": 2, "roomSize": 3, "queueName": "a"}, {"id": 3}],
        "scoreList": [{"id": 2, "killFactor": 1.5, "timeFactor": 0.5, "rankScore": "100,60", "minMasteryValue": 50,
                       "masteryList": [{"maxScore": 10, "value": -5}, {"maxScore": 100, "value": 3}]}]})");
    GameModeAssetConfig::SetInstance(table);
    EXPECT_EQ(GameModeAssetConfig::GetModeDataByQueueName("a").id, 2);
    EXPECT_EQ(GameModeAssetConfig::GetModeData(1).queueName, "a");
    EXPECT_EQ(GameModeAssetConfig::RecruitModels().size(), 1u);
    struct Case {
        int32_t Mode, Mastery, Kills, Ticks, Rank;
        std::pair<int32_t, int32_t> Score;
    };
    for (const Case& c : {Case{1, 0, 9, 9, 1, {0, 0}}, Case{2, 99, 3, 90, 2, {65, 3}}, Case{2, 99, 0, 0, 3, {0, -5}},
                          Case{2, 50, 0, 0, 0, {0, 0}}, Case{2, 99, 1, 0, 1, {101, 0}}})
        EXPECT_EQ(GameModeAssetConfig::GetScore(c.Mode, c.Mastery, c.Kills, c.Ticks, c.Rank), c.Score) << c.Rank;
}

} // namespace
