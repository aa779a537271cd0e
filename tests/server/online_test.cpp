#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>

#include "tests/server/crowd.h"
#include "tests/server/raw_client.h"

namespace tests {
namespace {

// Four players and their bots over a bad network. One is killed during the battle and comes back by name.
TEST(Online, FourClientsSimulateTheSameBattle) {
    Crowd crowd({.NoBots = true, .TicketTimeout = 300'000});
    for (const char* name : {"Ann", "Ben", "Cleo", "Dan"}) crowd.Add(name, "battle_royale_single");
    ASSERT_TRUE(crowd.All("SIGNED IN"));
    for (auto& player : crowd.Players)
        crowd.Server.Admin(R"({"Act": "link", "Delay": 60, "Jitter": 20, "Loss": 5, "User": )" +
                           player->Printed("SIGNED IN") + "}");
    ASSERT_TRUE(crowd.Search(4)) << crowd.LastWords();
    crowd.Server.Admin(R"({"Act": "fill"})");
    ASSERT_TRUE(crowd.All("JOINED")) << crowd.LastWords();
    ASSERT_TRUE(crowd.Until([&] { return crowd.Players[0]->Count("SUM") >= 15; }));

    std::string room = crowd.Players[3]->Printed("JOINED"), user = crowd.Players[3]->Printed("SIGNED IN");
    crowd.Players[3]->Kill();
    OnlinePlayer& back = crowd.Add("Dan", "battle_royale_single");
    ASSERT_TRUE(crowd.Until([&] { return back.Count("SUM") >= 5; }));
    EXPECT_EQ(back.Printed("SIGNED IN"), user);
    EXPECT_EQ(back.Printed("JOINED"), room);
    EXPECT_GT(back.Count("BACK"), 0);

    crowd.Server.Admin(R"({"Act": "end"})");
    ASSERT_TRUE(crowd.Until([&] {
        return crowd.Players[0]->HasEnded() && crowd.Players[1]->HasEnded() && crowd.Players[2]->HasEnded() &&
               back.HasEnded();
    }));
    Crowd::Sums sums = crowd.Compare();
    EXPECT_GT(sums.Equal, 40);
    EXPECT_EQ(sums.Different, 0) << crowd.LastWords();
    for (auto& player : crowd.Players) {
        if (player == crowd.Players[3]) continue;
        EXPECT_EQ(player->Count("SETTLED"), 1) << player->Name;
        EXPECT_EQ(player->Printed("END"), " errors 0 ") << player->Name;
        EXPECT_EQ(player->Count("LOST"), 0) << player->Name;
    }
}

// A battle has 22 places. One player's client simulates it, the others only join.
TEST(Online, BattlesHold22Players) {
    constexpr int People = 22, Version = 7;
    Crowd crowd({.NoBots = true, .TicketTimeout = 300'000});
    OnlinePlayer& player = crowd.Add("Ann", "battle_royale_single", 1, Version);
    std::vector<std::unique_ptr<RawClient>> others;
    while (others.size() < People - 1) others.push_back(std::make_unique<RawClient>(crowd.Server));
    ASSERT_TRUE(crowd.Search(1)) << crowd.LastWords(); // tickets that aren't polled for a few seconds aren't matched
    for (auto& each : others) each->Search(Version);
    std::set<int> slots;
    for (auto& each : others) {
        ASSERT_TRUE(each->JoinMatch()) << slots.size() << " have joined" << crowd.LastWords();
        slots.insert(each->Slot);
        EXPECT_EQ(each->Room.Players.size(), size_t(People));
        EXPECT_EQ(std::ranges::count(each->Room.Players, true, &wire::MatchPlayerPacket::Art), 0) << "a bot";
    }
    EXPECT_EQ(slots.size(), others.size());
    ASSERT_TRUE(crowd.Until([&] { return player.Count("SUM") >= 5; })) << crowd.LastWords();
    crowd.Server.Admin(R"({"Act": "end"})");
    ASSERT_TRUE(crowd.Until([&] { return player.HasEnded(); })) << crowd.LastWords();
    for (auto& each : others)
        EXPECT_NE(player.Printed("RESULT").find(std::to_string(each->Id)), std::string::npos)
            << "the player had no hero";
}

// Cuts a client's connection at each step on the way into a battle, during it and on the way out. The client must
// reconnect, and reach the next battle.
TEST(Online, ClientsReconnectAtEveryStep) {
    Crowd crowd({.BotsFrom = 0, .FillAfter = 300, .StartTimeout = 2'000});
    OnlinePlayer& player = crowd.Add("Ann", "battle_royale_single", 1000);
    int joined = 0;
    auto joins = [&] {
        const bool hasJoined = crowd.Until([&] { return player.Count("JOINED") > joined; });
        joined = player.Count("JOINED");
        return hasJoined;
    };
    auto fights = [&](int seconds) {
        const int sums = player.Count("SUM") + seconds;
        return crowd.Until([&] { return player.Count("SUM") >= sums; });
    };
    ASSERT_TRUE(joins()) << crowd.LastWords();
    for (const int seconds : {0, 5}) { // while the map loads, and during the fight
        ASSERT_TRUE(fights(seconds)) << crowd.LastWords();
        const std::string room = player.Printed("JOINED");
        crowd.Server.Admin(R"({"Act": "cut", "User": )" + player.Printed("SIGNED IN") + "}");
        EXPECT_TRUE(fights(8)) << crowd.LastWords();
        EXPECT_EQ(player.Printed("JOINED"), room);
    }
    struct Step {
        const char *Name, *Rule;
        int Seconds; // of fight before the cut
    };
    for (const Step& step : {
             Step{"ticket", R"({"On": "/match/ticket/create", "Do": "cut"})", 0},
             Step{"waiting", R"({"On": "/match/ticket/", "Do": "cut", "Skip": 1})", 0},
             Step{"connection", R"({"On": "match key", "Do": "cut"})", 0},
             Step{"refusal", R"({"On": "match key", "Do": "refuse"})", 0},
             Step{"join", R"({"On": "match 1", "Do": "cut"})", 0},
             Step{"room", R"({"On": "match 3", "Do": "cut"})", 0},
             Step{"leave", R"({"On": "match 2", "Do": "cut"})", 3},
             Step{"reward", R"({"On": "match 7", "Do": "cut"})", 3},
         }) {
        ASSERT_TRUE(fights(step.Seconds)) << step.Name << crowd.LastWords();
        crowd.Server.Admin(step.Rule);
        do { // a slow client may have missed the step: then it is cut in the next battle
            crowd.Server.Admin(R"({"Act": "end"})");
            ASSERT_TRUE(joins()) << step.Name << crowd.LastWords();
        } while (crowd.Server.State().find("\"Skip\"") != std::string::npos);
    }
}

// Kills the processes that simulate this server's battles.
void KillReferees() {
    for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
        std::ifstream children(thread.path() / "children");
        for (int child = 0; children >> child;) {
            std::string name;
            std::ifstream("/proc/" + std::to_string(child) + "/comm") >> name;
            if (name == "referee") kill(child, SIGKILL);
        }
    }
}

// The referee is killed twice during the battle, and the server ends before the battle does.
TEST(Online, PlayersArePaidWhateverEnds) {
    const std::string file = testing::TempDir() + "paid" + std::to_string(getpid()) + ".db";
    {
        Crowd crowd({.Accounts = file, .BotsFrom = 0, .FillAfter = 300});
        auto number = [&](const std::string& name) { // of the only battle
            const std::string state = crowd.Server.State();
            const size_t at = state.find("\"" + name + "\": ", state.find("\"MaxPlayers\""));
            return at == state.npos ? 0 : std::atoi(&state[at + name.size() + 4]);
        };
        OnlinePlayer& player = crowd.Add("Ann", "battle_royale_single");
        for (int times = 0; times < 2; ++times) {
            ASSERT_TRUE(crowd.Until([&] { return number("StateTick") > 1; })) << crowd.LastWords();
            KillReferees();
            const int tick = number("Tick");
            ASSERT_TRUE(crowd.Until([&] { return number("StateTick") > tick; })) << "nobody follows the battle";
        }
        ASSERT_TRUE(crowd.Until([&] { return player.Count("SUM") >= 40; })) << crowd.LastWords();
    }
    server::GameServer server({.Accounts = file});
    server.Start();
    EXPECT_EQ(server.State().find("\"gold\": 0,"), std::string::npos) << "the first battle pays 300";
    EXPECT_EQ(server.State().find("\"seasonExp\": 0,"), std::string::npos) << "the time survived brings experience";
    std::filesystem::remove(file);
}

// Two whole clients play the same battle and return to the lobby. One is killed during the battle and comes back to its
// hero.
TEST(Online, TwoWholeClientsPlayTheSameBattle) {
    Crowd crowd({.NoBots = true, .TicketTimeout = 300'000});
    for (const char* name : {"Ann", "Ben"}) crowd.AddWholeClient(name, "battle_royale_single", 2, 20);
    ASSERT_TRUE(crowd.All("SIGNED IN")) << crowd.LastWords();
    ASSERT_TRUE(crowd.Search(2)) << crowd.LastWords();
    crowd.Server.Admin(R"({"Act": "fill"})");
    ASSERT_TRUE(crowd.All("JOINED")) << crowd.LastWords();
    EXPECT_EQ(crowd.Players[0]->Printed("JOINED"), crowd.Players[1]->Printed("JOINED"));
    ASSERT_TRUE(crowd.Until([&] { return crowd.Players[1]->Count("SUM") >= 12; })) << crowd.LastWords();

    std::string room = crowd.Players[1]->Printed("JOINED");
    crowd.Players[1]->Kill();
    // Giving up isn't possible in the first ten seconds.
    OnlinePlayer& back = crowd.AddWholeClient("Ben", "battle_royale_single", 1, 20);
    ASSERT_TRUE(crowd.Until([&] { return back.HasEnded(); })) << crowd.LastWords();
    EXPECT_EQ(back.Printed("JOINED"), room);
    EXPECT_EQ(back.Count("BACK"), 1);
    ASSERT_TRUE(crowd.Until([&] { return crowd.Players[0]->Count("LOBBY") == 1; })) << crowd.LastWords();
    ASSERT_TRUE(crowd.Search(1)) << crowd.LastWords();
    crowd.Server.Admin(R"({"Act": "fill"})"); // the second battle, against bots only
    ASSERT_TRUE(crowd.Until([&] { return crowd.Players[0]->HasEnded(); })) << crowd.LastWords();
    EXPECT_EQ(crowd.Players[0]->Count("SETTLED"), 2);
    for (OnlinePlayer* player : {crowd.Players[0].get(), &back})
        EXPECT_EQ(player->Printed("END"), " errors 0 ") << crowd.LastWords();
    Crowd::Sums sums = crowd.Compare();
    EXPECT_GT(sums.Equal, 10);
    EXPECT_EQ(sums.Different, 0);
}

// Three whole clients form a team, by its code and by an invitation. The host leaves and returns as a member, while
// another one is host. They play on the same side; then the new host removes the old one.
TEST(Online, WholeClientsPlayAsATeam) {
    Crowd crowd({.BotsFrom = 0, .FillAfter = 300});
    for (const char* name : {"Ann", "Ben", "Cleo"}) crowd.AddWholeClient(name, "battle_royale_team", 0, 0);
    OnlinePlayer &ann = *crowd.Players[0], &ben = *crowd.Players[1], &cleo = *crowd.Players[2];
    ASSERT_TRUE(crowd.All("SIGNED IN")) << crowd.LastWords();
    auto sees = [&](OnlinePlayer& player, const std::string& team) { // the end of the team's latest list of members
        return crowd.Until([&] { return player.Printed("TEAM").ends_with(team + " "); });
    };
    auto hostIs = [&](OnlinePlayer& host) {
        return crowd.Until(
            [&] { return ben.Printed("TEAM").find(" host" + host.Printed("SIGNED IN")) != std::string::npos; });
    };
    ann.Order("create");
    ASSERT_TRUE(sees(ann, "Ann")) << crowd.LastWords();
    std::istringstream words(ann.Printed("TEAM"));
    std::string code;
    words >> code;
    ben.Order("join " + code);
    ASSERT_TRUE(sees(ann, "Ben")) << crowd.LastWords();
    cleo.Order("say Who fights with me?");
    ann.Order("befriend Who fights with me?");
    cleo.Order("press Friends!");
    ann.Order("invite Who fights with me?");
    cleo.Order("press Join");
    ASSERT_TRUE(sees(ben, "Cleo") && hostIs(ann)) << crowd.LastWords();

    ann.Order("leave");
    ASSERT_TRUE(sees(ann, "nobody") && sees(cleo, "Cleo") && hostIs(ben)) << crowd.LastWords();
    ann.Order("join " + code);
    ASSERT_TRUE(sees(ben, "-Ann")) << crowd.LastWords();

    ann.Order("ready");
    cleo.Order("ready");
    ASSERT_TRUE(sees(ben, "+Cleo +Ann")) << crowd.LastWords();
    for (auto& player : crowd.Players) player->Order("fight 15");
    ASSERT_TRUE(crowd.All("JOINED")) << crowd.LastWords();
    ASSERT_TRUE(crowd.Until([&] { return ann.Count("LOBBY") + ben.Count("LOBBY") + cleo.Count("LOBBY") == 3; }))
        << crowd.LastWords();
    ben.Order("kick Ann");
    EXPECT_TRUE(sees(ann, "nobody") && sees(ben, "Cleo")) << crowd.LastWords();
    for (auto& player : crowd.Players) {
        EXPECT_EQ(player->Printed("JOINED"), ben.Printed("JOINED"));
        EXPECT_EQ(player->Printed("SIDE"), ben.Printed("SIDE"));
        EXPECT_EQ(player->Count("SETTLED"), 1) << player->Name;
        player->Order("end");
    }
    EXPECT_TRUE(crowd.All("END"));
    for (auto& player : crowd.Players) EXPECT_EQ(player->Printed("END"), " errors 0 ") << crowd.LastWords();
    Crowd::Sums sums = crowd.Compare();
    EXPECT_GT(sums.Equal, 10);
    EXPECT_EQ(sums.Different, 0);
}

// Processor seconds of this process, which runs only the server.
double ProcessorTime() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    auto seconds = [](const timeval& time) { return double(time.tv_sec) + double(time.tv_usec) / 1e6; };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

// Single players against bots, in each mode.
TEST(Online, TheServerSimulatesLikeItsClients) {
    if (!std::getenv("ONLINE_BATTLES")) GTEST_SKIP() << "only with ONLINE_BATTLES=number";
    Crowd crowd({.BotsFrom = 0, .FillAfter = 300});
    int version = 0;
    for (const char* queue : {"battle_royale_single", "battle_royale_team", "reward_single", "fruit_team"})
        for (int i = 0; i < 2; ++i, ++version) crowd.Add("P" + std::to_string(version), queue, 1, version + 1);
    EXPECT_TRUE(crowd.Until([&] { return std::ranges::all_of(crowd.Players, &OnlinePlayer::HasEnded); }, 900));
    for (auto& player : crowd.Players) {
        EXPECT_EQ(player->Count("SETTLED"), 1) << player->Name;
        EXPECT_EQ(player->Printed("END"), " errors 0 ") << player->Name << "a wrong checksum is an error";
    }
}

// Whole battles, twenty rooms at a time with four players each: ONLINE_BATTLES=200 takes some 40 minutes.
TEST(Online, ManyWholeBattles) {
    const char* wanted = std::getenv("ONLINE_BATTLES");
    if (!wanted) GTEST_SKIP() << "only with ONLINE_BATTLES=number";
    constexpr int Rooms = 20, People = 4;
    int battles = std::max(1, std::atoi(wanted) / Rooms);
    int rooms = std::min(Rooms, std::atoi(wanted));
    Crowd crowd({.BotsFrom = 0, .FillAfter = 5'000});
    for (int room = 0; room < rooms; ++room) {
        for (int i = 0; i < People; ++i)
            crowd.Add("P" + std::to_string(room) + "." + std::to_string(i), "fruit_team", battles, room + 1);
        crowd.Until([] { return false; }, 1); // one room after the other, as starting a client takes most of a core
    }
    auto begun = std::chrono::steady_clock::now();
    double before = ProcessorTime();
    auto haveAllEnded = [&] { return std::ranges::all_of(crowd.Players, &OnlinePlayer::HasEnded); };
    EXPECT_TRUE(crowd.Until(haveAllEnded, battles * 600));
    double passed = std::chrono::duration<double>(std::chrono::steady_clock::now() - begun).count();
    double share = 100 * (ProcessorTime() - before) / passed / rooms;
    Crowd::Sums sums = crowd.Compare();
    int settled = 0, lost = 0;
    for (auto& player : crowd.Players) {
        EXPECT_EQ(player->Count("SETTLED"), battles) << player->Name;
        EXPECT_EQ(player->Printed("END"), " errors 0 ") << player->Name;
        settled += player->Count("SETTLED");
        lost += player->Count("LOST");
    }
    EXPECT_EQ(sums.Different, 0);
    std::printf(
        "%d battles in %d rooms: %d rewards, %d connections lost, %d checksums equal, %d different; "
        "the server takes %.2f %% of a core for each room of %d people\n",
        battles * rooms, rooms, settled, lost, sums.Equal, sums.Different, share, People);
}

} // namespace
} // namespace tests
