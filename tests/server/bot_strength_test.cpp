#include "server/prizes/bot_strength.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "common/content.h"
#include "server/battles/match_rooms.h"
#include "tests/content_folder.h"

using namespace server;

// The bots that somebody meets follow how his battles go.
namespace tests {
namespace {

class BotStrengths : public testing::Test {
  protected:
    static ServerTables Load() {
        common::SetContentFolder(SourceContentFolder);
        return ServerTables::Load();
    }
    Account& Somebody(int32_t strength) {
        Account& account = *All.Accounts.Resume("").Who;
        account.BotStrength = strength;
        return account;
    }
    // In a battle of these and 18 bots.
    std::pair<int32_t, int32_t> WeakestAndStrongest(const std::vector<const Account*>& people) {
        std::vector<Seat> seats(18);
        for (const Account* each : people) seats.push_back({each->Data.UserId, 0, {}});
        const MatchRoom room(All, *All.Matches, *All.Tables.ModeOf("battle_royale_single"), seats);
        std::vector<int32_t> levels;
        for (const wire::MatchPlayerPacket& player : room.Packet().Players)
            if (player.Art) levels.push_back(player.Strength);
        EXPECT_EQ(levels.size(), 18u);
        const auto [least, most] = std::ranges::minmax(levels);
        return {least, most};
    }
    BotStrengths() { All.Matches = std::make_shared<MatchRooms>(All, 0); }
    Services All{{}, Load()};
};

TEST_F(BotStrengths, SuitTheWeakest) {
    const std::pair<int32_t, int32_t> one{1, 1}, between{3, 4}, ten{10, 10};
    const Account &weak = *All.Accounts.Resume("").Who, &usual = Somebody(350), &best = Somebody(1000);
    EXPECT_EQ(WeakestAndStrongest({&weak}), one) << "who is new";
    EXPECT_EQ(WeakestAndStrongest({&usual, &best}), between);
    EXPECT_EQ(WeakestAndStrongest({&best}), ten);
    EXPECT_EQ(WeakestAndStrongest({&usual, &weak, &best}), one);
}

// Of two sides, his own has the stronger bots until he has won some.
TEST_F(BotStrengths, MakeUpForWhatASideLacks) {
    auto strengths = [&](const std::vector<const Account*>& people) { // of the even side's bots and the odd one's
        std::vector<Seat> seats{{0, 0, {}}, {0, 1, {}}};
        for (size_t i = 0; i < people.size(); ++i) seats.push_back({people[i]->Data.UserId, int32_t(i % 2), {}});
        const MatchRoom room(All, *All.Matches, *All.Tables.ModeOf("fruit_team"), seats);
        return std::pair(room.Packet().Players[0].Strength, room.Packet().Players[1].Strength);
    };
    Account &who = Somebody(100), &other = Somebody(100), &best = Somebody(100);
    best.SideStrength = 800;
    EXPECT_EQ(strengths({&who}), std::pair(3, 1));
    EXPECT_EQ(strengths({&best}), std::pair(3, 8));
    EXPECT_EQ(strengths({&who, &other}), std::pair(1, 1));
    EXPECT_EQ(strengths({&who, &best}), std::pair(2, 1)) << "more would decide the battle";

    constexpr int32_t Won = 3, Lost = 0;
    for (int i = 0; i < 4; ++i) BotStrength::Follow(who, who.SideStrength, true, Won);
    EXPECT_EQ(strengths({&who}), std::pair(3, 4));
    for (int i = 0; i < 50; ++i) BotStrength::Follow(who, who.SideStrength, true, Lost);
    EXPECT_EQ(strengths({&who}), std::pair(7, 1));
    EXPECT_EQ(who.BotStrength, 100) << "elsewhere";
}

TEST_F(BotStrengths, GrowWithVictoriesOnly) {
    constexpr int32_t Won = 3, Lost = 0;
    Account& who = Somebody(100);
    auto battles = [&](int count, int32_t stars) {
        for (; count > 0; --count) BotStrength::Follow(who, who.BotStrength, false, stars);
        return who.BotStrength;
    };
    EXPECT_EQ(battles(20, Lost), 100);
    EXPECT_GT(battles(2, Won), 150);
    EXPECT_LT(battles(1, Lost), 200);
    EXPECT_EQ(battles(50, Won), 1000);
    EXPECT_EQ(battles(50, Lost), 100);
    who.BotStrength = 300;
    BotStrength::Follow(who, 100, false, Won);
    EXPECT_EQ(who.BotStrength, 300) << "against beginners";
}

} // namespace
} // namespace tests
