#include <gtest/gtest.h>

#include <cstdlib>

#include "tests/online/crowd.h"

namespace tests {
namespace {

// Four people and their bots over a bad network; one of them is killed in the middle and comes back by name.
TEST(Online, FourPeopleFightTheSameBattle) {
    Crowd crowd({.NoBots = true, .TicketTimeout = 300'000});
    for (const char* name : {"Ann", "Ben", "Cleo", "Dan"}) crowd.Add(name, "battle_royale_single");
    ASSERT_TRUE(crowd.All("SIGNED IN", 60));
    for (auto& player : crowd.Players)
        crowd.Server.Admin(R"({"Act": "link", "Delay": 60, "Jitter": 20, "Loss": 5, "User": )" +
                           player->Said("SIGNED IN") + "}");
    ASSERT_TRUE(crowd.Until(
        [&] { return crowd.Server.State().find("\"Players\": 1, \"State\": 1") != std::string::npos; }, 30));
    crowd.Until([] { return false; }, 2); // all have a ticket
    crowd.Server.Admin(R"({"Act": "fill"})");
    ASSERT_TRUE(crowd.All("JOINED", 60));
    ASSERT_TRUE(crowd.Until([&] { return crowd.Players[0]->Count("SUM") >= 15; }, 90));

    std::string room = crowd.Players[3]->Said("JOINED"), user = crowd.Players[3]->Said("SIGNED IN");
    crowd.Players[3]->Kill();
    OnlinePlayer& back = crowd.Add("Dan", "battle_royale_single");
    ASSERT_TRUE(crowd.Until([&] { return back.Count("SUM") >= 5; }, 60));
    EXPECT_EQ(back.Said("SIGNED IN"), user);
    EXPECT_EQ(back.Said("JOINED"), room);
    EXPECT_GT(back.Count("BACK"), 0);

    crowd.Server.Admin(R"({"Act": "end"})");
    ASSERT_TRUE(crowd.Until(
        [&] {
            return crowd.Players[0]->HasEnded() && crowd.Players[1]->HasEnded() && crowd.Players[2]->HasEnded() &&
                   back.HasEnded();
        },
        60));
    Crowd::Sums sums = crowd.Compare();
    EXPECT_GT(sums.Equal, 40);
    EXPECT_EQ(sums.Different, 0);
    for (auto& player : crowd.Players) {
        if (player == crowd.Players[3]) continue;
        EXPECT_EQ(player->Count("SETTLED"), 1) << player->Name;
        EXPECT_EQ(player->Said("END"), " errors 0 ") << player->Name;
        EXPECT_EQ(player->Count("LOST"), 0) << player->Name;
    }
}

} // namespace
} // namespace tests
