#include <gtest/gtest.h>

#include "client/framework/game_data.h"
#include "client/net/battle_log_data.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_newbie_data.h"
#include "client/net/battle_result_data.h"
#include "client/net/net_host.h"
#include "client/net/platform_manager.h"
#include "client/tables/battle_asset_config.h"
#include "sim/tables/birth_config.h"
#include "tests/client/recording_app.h"
#include "tests/client/use_content.h"
#include "tests/content_folder.h"

using namespace client;

namespace {

class BattleSetUp : public testing::Test {
  protected:
    BattleSetUp() {
        tests::UseContent(TestContentFolder);
        GameModeAssetConfig table;
        for (const auto& [queue, teamSize] : {std::pair("solo", 1), {"trio", 3}}) {
            GameModeData& mode = table.modes.emplace_back();
            mode.id = int32_t(table.modes.size());
            mode.queueName = queue;
            mode.teamSize = teamSize;
            mode.playerCount = 21;
            mode.mapName = "SmallGame";
        }
        GameModeAssetConfig::SetInstance(table);
        Host() = {};
        GameData::SetUserId(500);
        GameData::SetUserName("Me");
        Host().RandomName = [] { return std::string("Bot"); };
        Host().InitLobby = [] {
            BattleMatchData::InitRoomData();
            BattleData::ResetLocal();
        };
        Host().InitLobby();
    }
    ~BattleSetUp() override {
        Host().InitLobby();
        Host() = {};
        GameData::SetUserId(0);
        GameData::SetUserName("");
        tests::UseContent(SourceContentFolder);
    }
    static std::string Flags() { // the team numbers of all players, by user id
        std::vector<sim::PlayerData> players;
        BattleMatchData::GetPlayers(players);
        std::string text;
        for (const sim::PlayerData& player : players)
            text += std::to_string(player.UserId) + ":" + std::to_string(player.Flag) + " ";
        return text;
    }
};

TEST_F(BattleSetUp, RoomPacketsBecomePlayers) {
    wire::MatchRoomPacket room;
    room.RoomId = "r";
    room.QueueName = "trio";
    room.Players.resize(3);
    room.Players[0].Id = 900;
    room.Players[0].Art = true;
    room.Players[1].Id = 500;
    room.Players[1].TeamId = 2;
    room.Players[1].HeroLevel = 5;
    room.Players[1].Equipments = "7,8";
    room.Players[1].NickName = "a*b";
    room.Players[1].PropSkinIds = "1:2:3";
    room.Players[2].Id = 501;
    room.Players[2].HeroId = 1003;
    EXPECT_TRUE(BattleMatchData::UpdateRoom(room));
    EXPECT_FALSE(BattleMatchData::UpdateRoom(room));
    EXPECT_EQ(Flags(), "500:1002 501:1000 900:1000 ");
    const auto& players = BattleMatchData::Players;
    EXPECT_EQ(players[0].AvatarId, 1007);
    EXPECT_EQ(players[0].SkinId, 100701);
    EXPECT_EQ(players[0].PropSkinIds, "1,2,3");
    EXPECT_EQ(players[0].Level, 5);
    EXPECT_EQ(players[0].EquipmentIds, "7,8");
    EXPECT_EQ(players[1].SkinId, 100301);
    EXPECT_EQ(BattleMatchData::GetName(0), "ab");
    EXPECT_EQ(BattleMatchData::GetName(7), "");
    room.RoomId = "other";
    room.QueueName = "solo";
    EXPECT_TRUE(BattleMatchData::UpdateRoom(room));
    EXPECT_EQ(Flags(), "500:500 501:501 900:900 ");
    room.RoomId = "third";
    room.QueueName = "unknown";
    EXPECT_FALSE(BattleMatchData::UpdateRoom(room)) << "no map to enter";
    EXPECT_EQ(BattleMatchData::MapName, "SmallGame");
}

TEST_F(BattleSetUp, OfflineBattlesFillTheirTeamsInOrder) {
    BattleNewbieData::JoinNewbieRoom("SmallGame", 1001, 100101, 0, 3, 4, {}, {});
    BattleMatchData::SetLocalPlayers({}, 0, {});
    EXPECT_EQ(Flags(), "500:1000 501:1000 502:1000 503:1001 504:1001 ");
    EXPECT_EQ(BattleMatchData::LocalPlayers[0].Level, 1);
    EXPECT_EQ(BattleMatchData::GetName(501), "Bot");
    EXPECT_TRUE(BattleMatchData::IsMain(0));

    BattleNewbieData::JoinNewbieRoom("SmallGame", 1001, 100101, 0, 1, 30, {}, {});
    BattleMatchData::SetLocalPlayers({}, 0, {});
    EXPECT_EQ(BattleMatchData::LocalPlayers.size(), 21u);

    Host().ChallengePlayers = [](const std::string&) {
        std::vector<LocalPlayData> players(2);
        players[1].botType = sim::BotType::GOAP;
        return players;
    };
    BattleChallengeData::JoinChallengeRoom("SmallGame", {});
    BattleMatchData::SetLocalPlayers({}, 0, {});
    EXPECT_EQ(Flags(), "500:1000 501:1001 ");
    EXPECT_EQ(BattleMatchData::GetName(501), "Robot");
    EXPECT_EQ(BattleData::BackLobbyData.As<std::shared_ptr<LobbyOptions>>()->view, "Hero");
}

TEST_F(BattleSetUp, ScoresWeighEachPart) {
    BattleAssetConfig table;
    table.starData = {0.1f, 0.5f, 10, 100, 300, 0.5f, {{1, 100}, {3, 60}, {10, 20}}};
    BattleAssetConfig::SetInstance(table);
    struct Case {
        int32_t Harm, Cure, Kills, Time, Rank;
        float Score;
    };
    for (const Case& c : {Case{0, 0, 0, 0, 1, 100}, Case{0, 0, 0, 0, 2, 60}, Case{0, 0, 0, 0, 10, 20},
                          Case{0, 0, 0, 0, 11, 0}, Case{19, 3, 2, 300, 11, 1 + 1 + 20 + 50}})
        EXPECT_EQ(BattleResultData::GetBattleScore(c.Harm, c.Cure, c.Kills, c.Time, c.Rank, false), c.Score) << c.Rank;
    BattleResultData::SyncSettlement({});
    EXPECT_FALSE(BattleResultData::HasSettlement);
}

TEST_F(BattleSetUp, AnalyticsValuesAreRounded) {
    auto kept = std::exchange(Services().App, std::make_unique<RecordingApp>());
    std::string& logged = static_cast<RecordingApp&>(*Services().App).Events;
    PlatformManager::AppServicesInited = true;
    BattleLogData::Leave(0);
    BattleLogData::Leave(11);
    EXPECT_EQ(logged, "");
    BattleLogData::BattleLatency(2000);
    BattleLogData::LoadMapSuccess("M", 999);
    EXPECT_EQ(std::exchange(logged, ""), "BattleLatency( ping=10)LoadMapSuccess_M( time=0)");
    auto third = sim::FixedNum(-13) / 4;
    BattleLogData::SendUseTacLog(3, {sim::FixedNum(1), sim::FixedNum(5) / 2, third});
    EXPECT_NE(logged.find("point=(1.00, 2.50, -3.25)"), std::string::npos) << logged;
    PlatformManager::AppServicesInited = false;
    Services().App = std::move(kept);
}

TEST_F(BattleSetUp, OnlyTheTutorialHidesControls) {
    using namespace BattleNewbieData;
    InitData();
    const sim::GameModel mode = sim::BirthConfig::GameModel1;
    sim::BirthConfig::GameModel1 = sim::GameModel::Battle;
    EXPECT_TRUE(IsShowMove());
    EXPECT_FALSE(IsShowMoveTip());
    sim::BirthConfig::GameModel1 = sim::GameModel::Challenge;
    EXPECT_FALSE(IsShowMove());
    Switches[ShowMoveTip] = true;
    EXPECT_FALSE(IsShowMoveTip()) << "its control is hidden";
    Switches[ShowMove] = true;
    EXPECT_TRUE(IsShowMoveTip());
    InitData();
    sim::BirthConfig::GameModel1 = mode;
}

} // namespace
