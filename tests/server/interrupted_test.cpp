#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <sstream>
#include <thread>

#include "tests/long_runs.h"
#include "tests/server/crowd.h"

// Two friends with whole clients play one battle after the other, while one of them is interrupted at any moment: by a
// lost connection, some seconds without a network, a sleeping phone or a hanging game. The players press only Play,
// Ready and Leave. Each time both must be in the same team, in the same battle and back in the lobby, with what the
// server has given them.
namespace tests {
namespace {

class Interrupted : public testing::Test {
  protected:
    Interrupted() : m_crowd({.BotsFrom = 0, .FillAfter = 2500, .StartTimeout = 300'000}) {
        const unsigned seed = unsigned(Setting("INTERRUPTED_SEED", int(std::random_device{}())));
        m_random.seed(seed);
        m_log = "INTERRUPTED_SEED=" + std::to_string(seed);
        for (const char* name : {"Ann", "Ben"}) m_crowd.AddWholeClient(name, "battle_royale_team", 0, 0);
    }
    int Draw(int from, int to) { return std::uniform_int_distribution(from, to)(m_random); }
    void Wait(int ms) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(ms);
        m_crowd.Until([&] { return std::chrono::steady_clock::now() >= end; });
    }
    bool AreTogether() {
        return m_crowd.Until([&] {
            return std::ranges::all_of(m_crowd.Players, [](const auto& player) {
                const std::string team = player->Printed("TEAM");
                return team.find("Ann") != team.npos && team.find("Ben") != team.npos;
            });
        });
    }

    bool ShowsServerState(const OnlinePlayer& player) const { // the client shows the server's number of stars
        const std::string state = m_crowd.Server.State();
        auto after = [&](size_t from, const std::string& name) { return state.find("\"" + name + "\":", from); };
        size_t at = after(0, "userId");
        while (at != state.npos && std::atoi(&state[at + 9]) != std::atoi(player.Printed("SIGNED IN").c_str()))
            at = after(at + 1, "userId");
        at = at == state.npos ? at : after(at, "totalStars");
        return at != state.npos && std::atoi(&state[at + 13]) == std::atoi(player.Printed("STARS").c_str());
    }

    // Interrupts this player in a random way, and waits until the interruption is over.
    void Interrupt(OnlinePlayer& player) {
        const std::string user = player.Printed("SIGNED IN");
        auto cut = [&](const char* where) {
            m_crowd.Server.Admin(std::string(R"({"Act": "cut", "Where": ")") + where + R"(", "User": )" + user + "}");
        };
        const int ms = Draw(200, 12'000);
        switch (Setting("INTERRUPTED_BY", Draw(0, 4))) {
        case 0:
            m_log += ", the battle's connection of " + player.Name;
            return cut("match");
        case 1:
            m_log += ", the team's connection of " + player.Name;
            return cut("team");
        case 2:
            m_log += ", the network of " + player.Name + " for " + std::to_string(ms) + " ms";
            for (const auto& [what, how] : {std::pair("/", "cut"), {"match key", "silence"}, {"team key", "silence"}})
                m_crowd.Server.Admin(std::string(R"({"On": ")") + what + R"(", "Do": ")" + how +
                                     R"(", "Times": 0, "User": )" + user + "}");
            cut("match");
            cut("team");
            Wait(ms);
            return m_crowd.Server.Admin(R"({"Act": "clear"})");
        case 3: {
            const int hangs = std::clamp(ms, 1000, 10'000);
            m_log += ", the game of " + player.Name + " for " + std::to_string(hangs) + " ms";
            player.Hang(hangs);
            return Wait(hangs);
        }
        default:
            m_log += ", the phone of " + player.Name + " for " + std::to_string(ms) + " ms";
            player.Stop();
            Wait(ms);
            return player.GoOn();
        }
    }

    Crowd m_crowd;
    std::mt19937 m_random;
    std::string m_log;
};

// INTERRUPTED=50: the number of battles, each of which takes a minute. INTERRUPTED_BY=3: only games that hang during
// the fight.
TEST_F(Interrupted, FriendsStayInOneTeamAndBattle) {
    OnlinePlayer &ann = *m_crowd.Players[0], &ben = *m_crowd.Players[1];
    ASSERT_TRUE(m_crowd.All("SIGNED IN")) << m_crowd.LastWords();
    ann.Order("create");
    ASSERT_TRUE(m_crowd.Until([&] { return ann.Printed("TEAM").ends_with("Ann "); })) << m_crowd.LastWords();
    std::istringstream words(ann.Printed("TEAM"));
    std::string code;
    words >> code;
    ben.Order("join " + code);
    ASSERT_TRUE(AreTogether()) << m_crowd.LastWords();

    for (int battle = 1, all = Setting("INTERRUPTED", 2); battle <= all; ++battle) {
        SCOPED_TRACE(m_log);
        OnlinePlayer& interrupted = Draw(0, 1) ? ann : ben;
        enum { Team, Search, Battle, Result };
        const int moment = Setting("INTERRUPTED_BY", -1) >= 0 ? Battle : (battle + Draw(0, 1) * 2) % 4;
        m_log +=
            "; battle " + std::to_string(battle) + (const char*[]){" team", " search", " fight", " result"}[moment];
        if (moment == Team) Interrupt(interrupted);
        ASSERT_TRUE(AreTogether()) << m_log << m_crowd.LastWords();
        for (auto& player : m_crowd.Players) player->Order("fight 12");
        if (moment == Search) {
            Wait(Draw(0, 3000));
            Interrupt(interrupted);
        }
        auto have = [&](const char* line) {
            return m_crowd.Until([&] { return ann.Count(line) == battle && ben.Count(line) == battle; });
        };
        ASSERT_TRUE(have("JOINED")) << m_log << m_crowd.LastWords();
        EXPECT_EQ(ann.Printed("JOINED"), ben.Printed("JOINED")) << m_log;
        EXPECT_EQ(ann.Printed("SIDE"), ben.Printed("SIDE")) << m_log;
        if (moment == Battle) {
            Wait(Draw(0, 15'000));
            Interrupt(interrupted);
        }
        if (moment == Result) {
            ASSERT_TRUE(m_crowd.Until([&] { return interrupted.Count("OVER") == battle; })) << m_log;
            Wait(Draw(0, 5000));
            Interrupt(interrupted);
        }
        ASSERT_TRUE(have("LOBBY")) << m_log << m_crowd.LastWords();
        ASSERT_TRUE(AreTogether()) << m_log << m_crowd.LastWords();
        for (auto& player : m_crowd.Players)
            EXPECT_TRUE(m_crowd.Until([&] { return ShowsServerState(*player); })) << m_log << m_crowd.LastWords();
    }
    for (auto& player : m_crowd.Players) player->Order("end");
    EXPECT_TRUE(m_crowd.All("END"));
    EXPECT_EQ(m_crowd.Compare().Different, 0) << m_log;
    for (auto& player : m_crowd.Players)
        for (const std::string& line : player->Lines) {
            double after = 0, usual = 0; // seconds until the hero runs: just after a hang, and at other times
            if (std::sscanf(line.c_str(), "ANSWERS %lf %lf", &after, &usual) != 2) continue;
            std::printf("%s runs %.2f s after a touch when the game has just hung, else after %.2f s\n",
                        player->Name.c_str(), after, usual);
            const double tolerance = Setting("INTERRUPTED_BY", -1) >= 0 ? 0.5 : 5; // a busy machine is late anyway
            EXPECT_LT(after, usual + tolerance) << m_log;
        }
}

// The server has ended the battle by the time the player is back.
TEST(LostBattle, LeadsToTheLobby) {
    Crowd crowd({.AdminKey = "k", .BotsFrom = 0, .FillAfter = 300});
    OnlinePlayer& ann = crowd.AddWholeClient("Ann", "battle_royale_single", 1, 0);
    ASSERT_TRUE(crowd.Until([&] { return ann.Count("SUM") > 25; })) << crowd.LastWords(); // the fight has begun
    crowd.Server.Admin(R"([{"Act": "end"}, {"Act": "drop", "Where": "match", "User": )" + ann.Printed("SIGNED IN") +
                       "}]");
    EXPECT_TRUE(crowd.Until([&] { return ann.Count("LOBBY") > 0; })) << crowd.LastWords();
}

} // namespace
} // namespace tests
