#include "server/prizes/bot_strength.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "common/content.h"
#include "server/battles/match_rooms.h"
#include "tests/content_folder.h"

using namespace server;

// The strength of bots follows the players' results.
namespace tests {
namespace {

class BotStrengths : public testing::Test {
  protected:
    static ServerTables Load() {
        common::SetContentFolder(SourceContentFolder);
        return ServerTables::Load();
    }
    Account& PlayerOf(int32_t strength) {
        Account& account = *All.Accounts.ResumeSession("").Account;
        account.BotStrength = strength;
        return account;
    }
    // The bots' levels in a battle of these players and 18 bots.
    std::pair<int32_t, int32_t> WeakestAndStrongest(const std::vector<const Account*>& people) {
        std::vector<Seat> seats(18);
        for (const Account* each : people) seats.push_back({each->Data.UserId, 0, {}});
        const MatchRoom room(All, *All.Matches, *All.Tables.ModeOf("battle_royale_single"), seats);
        std::vector<int32_t> levels;
        for (const wire::MatchPlayerPacket& player : room.Packet().Players)
            if (player.Art) levels.push_back(player.Strength);
        EXPECT_EQ(levels.size(), 18u);
        const auto [lowest, highest] = std::ranges::minmax(levels);
        return {lowest, highest};
    }
    BotStrengths() { All.Matches = std::make_shared<MatchRooms>(All, 0); }
    Services All{{}, Load()};
};

TEST_F(BotStrengths, SuitTheWeakestPlayer) {
    const std::pair<int32_t, int32_t> one{1, 1}, between{3, 4}, ten{10, 10};
    const Account &weak = *All.Accounts.ResumeSession("").Account, &usual = PlayerOf(350), &best = PlayerOf(1000);
    EXPECT_EQ(WeakestAndStrongest({&weak}), one) << "a new player";
    EXPECT_EQ(WeakestAndStrongest({&usual, &best}), between);
    EXPECT_EQ(WeakestAndStrongest({&best}), ten);
    EXPECT_EQ(WeakestAndStrongest({&usual, &weak, &best}), one);
}

// The bots on a player's own side are the stronger ones until the player has won some battles.
TEST_F(BotStrengths, HelpTheWeakerSide) {
    auto strengths = [&](const std::vector<const Account*>& people) { // of the bots on the even and the odd side
        std::vector<Seat> seats{{0, 0, {}}, {0, 1, {}}};
        for (size_t i = 0; i < people.size(); ++i) seats.push_back({people[i]->Data.UserId, int32_t(i % 2), {}});
        const MatchRoom room(All, *All.Matches, *All.Tables.ModeOf("fruit_team"), seats);
        return std::pair(room.Packet().Players[0].Strength, room.Packet().Players[1].Strength);
    };
    Account &player = PlayerOf(100), &other = PlayerOf(100), &best = PlayerOf(100);
    best.SideStrength = 800;
    EXPECT_EQ(strengths({&player}), std::pair(3, 1));
    EXPECT_EQ(strengths({&best}), std::pair(3, 8));
    EXPECT_EQ(strengths({&player, &other}), std::pair(1, 1));
    EXPECT_EQ(strengths({&player, &best}), std::pair(2, 1)) << "more would decide the battle";

    constexpr int32_t Won = 3, Lost = 0;
    for (int i = 0; i < 4; ++i) BotStrength::Adjust(player, player.SideStrength, true, Won);
    EXPECT_EQ(strengths({&player}), std::pair(3, 4));
    for (int i = 0; i < 50; ++i) BotStrength::Adjust(player, player.SideStrength, true, Lost);
    EXPECT_EQ(strengths({&player}), std::pair(7, 1));
    EXPECT_EQ(player.BotStrength, 100) << "other modes aren't affected";
}

TEST_F(BotStrengths, GrowWithVictoriesOnly) {
    constexpr int32_t Won = 3, Lost = 0;
    Account& player = PlayerOf(100);
    auto battles = [&](int count, int32_t stars) {
        for (; count > 0; --count) BotStrength::Adjust(player, player.BotStrength, false, stars);
        return player.BotStrength;
    };
    EXPECT_EQ(battles(20, Lost), 100);
    EXPECT_GT(battles(2, Won), 150);
    EXPECT_LT(battles(1, Lost), 200);
    EXPECT_EQ(battles(50, Won), 1000);
    EXPECT_EQ(battles(50, Lost), 100);
    player.BotStrength = 300;
    BotStrength::Adjust(player, 100, false, Won);
    EXPECT_EQ(player.BotStrength, 300) << "wins against weak bots don't count";
}

} // namespace
} // namespace tests
