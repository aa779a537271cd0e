#include <gtest/gtest.h>

#include <set>

#include "common/content.h"
#include "tests/content_folder.h"
#include "tools/server/matchmaking.h"
#include "tools/server/settlement.h"

using namespace client;
using namespace tools;

namespace tests {
namespace {

// The teams of each ticket's people: "0 0,1" are two tickets, the second one's people in two teams.
std::string Deal(int teamSize, int count, bool hasSides, std::vector<int> sizes) {
    GameMode mode;
    mode.TeamSize = teamSize;
    mode.PlayerCount = count;
    mode.ModuleType = hasSides ? "Fruit" : "";
    std::vector<std::vector<MatchPlayer>> tickets;
    int64_t id = 0;
    for (int size : sizes)
        for (auto& ticket = tickets.emplace_back(); size > 0; --size) ticket.push_back({++id, {}});
    std::vector<Seat> seats = DealSeats(mode, tickets);
    std::map<int, int> filled;
    for (const Seat& seat : seats) ++filled[seat.Team];
    for (auto [team, players] : filled) EXPECT_EQ(players, teamSize) << team;
    std::string text;
    for (const auto& ticket : tickets) {
        std::set<int> teams;
        for (const MatchPlayer& player : ticket)
            for (const Seat& seat : seats)
                if (seat.User == player.Id) teams.insert(seat.Team);
        text += text.empty() ? "" : " ";
        for (int team : teams) text += (team == *teams.begin() ? "" : ",") + std::to_string(team);
    }
    return text;
}

TEST(Matchmaker, KeepsFriendsTogether) {
    EXPECT_EQ(Deal(1, 4, false, {1, 1}), "0 1");
    EXPECT_EQ(Deal(3, 6, false, {1, 3, 2}), "1 0 1"); // who is alone fills up
    EXPECT_EQ(Deal(3, 12, true, {3, 3}), "0 1");
    EXPECT_EQ(Deal(3, 12, true, {5, 1}), "0,2 1"); // one side, not neighbours who fight each other
    EXPECT_EQ(Deal(1, 6, true, {3, 1, 1}), "0,2,4 1 3");
    EXPECT_EQ(Deal(3, 6, false, {2, 2, 2}), "0 1 0,1"); // no other way
}

TEST(Settlement, BelievesWhatMostReport) {
    auto report = [](int kills, int tick) {
        BattleResult result{true, "r", tick, {}};
        BattlePlayerResult& player = result.Players.emplace_back();
        player.Id = 1;
        player.KillNum = kills;
        return result;
    };
    // The player himself claims 99; the others agree on 2, one is a tick ahead.
    EXPECT_EQ(AgreeOnResults({{1, report(99, 5)}, {2, report(2, 5)}, {3, report(2, 5)}, {4, report(7, 6)}})[1].KillNum,
              2);
    EXPECT_EQ(AgreeOnResults({{1, report(99, 5)}, {2, report(3, 5)}})[1].KillNum, 3) << "not his own";
    EXPECT_TRUE(AgreeOnResults({}).empty());
}

TEST(Settlement, FillsChestsAndTasks) {
    common::SetContentFolder(TestContentFolder);
    Services services({}, ServerTables::Load());
    common::SetContentFolder(SourceContentFolder);
    Account& account = *services.Accounts.Resume("").Who;
    std::map<int32_t, BattlePlayerResult> results;
    for (int i = 0; i < 4; ++i) results[i].TeamId = results[i].SelfRank = i + 1;
    BattlePlayerResult& own = results[account.Data.UserId];
    own.TeamId = own.SelfRank = own.TeamRank = 1;
    own.KillNum = 2;
    const GameMode& mode = *services.Tables.ModeOf("battle_royale_single");
    SettlePlayerPacket first = Settle(services, mode, account, results),
                       second = Settle(services, mode, account, results);
    EXPECT_TRUE(first.GainedCrateIds.empty());
    EXPECT_EQ(second.GainedCrateIds, std::vector<int32_t>{7});
    EXPECT_EQ(account.Data.Result.ChestExp, 2);
    EXPECT_EQ(second.MissionChangeData[1].ChangeValue, 1) << "a task of 3 with 2 done";
    EXPECT_EQ(account.Data.Gold, first.Gold + second.Gold);
    account.Data.Chests.assign(4, 7);
    EXPECT_TRUE(Settle(services, mode, account, results).GainedCrateIds.empty());
    EXPECT_TRUE(account.Data.Result.ChestIsFull);
}

} // namespace
} // namespace tests
