#include <gtest/gtest.h>

#include "sim/model/runtime_player.h"
#include "tests/online/crowd.h"
#include "tests/online/stranger.h"

// What one altered game, or somebody without any, tries against the whole server: nobody else notices.
namespace tests {
namespace {

using namespace lockstep;

class Strangers : public testing::Test {
  protected:
    Strangers() : Server({.BotsFrom = 0, .FillAfter = 300, .StartAfter = 2500}) { Server.Start(); }
    tools::GameServer Server;
};

TEST_F(Strangers, JoinDataWithATailEndNoBattle) {
    Stranger honest(Server), evil(Server), elsewhere(Server);
    ASSERT_TRUE(Stranger::Enter({&honest, &evil}) && Stranger::Enter({&elsewhere}));
    auto join = [&](size_t tail) {
        auto data = sim::RuntimePlayer::ToByteArray({evil.Id, 0, 1, 21});
        data.resize(data.size() + tail);
        return PlayerTickInput{TickInputFlags::None, {}, std::move(data)};
    };
    for (size_t tail : {1, 300, int(MaxTickData) - 16, int(MaxTickData) - 12})
        for (int i = 0; i < 10; ++i) {
            evil.SayTick(join(tail));
            evil.Until([] { return false; }, 20);
        }
    for (Stranger* each : {&honest, &elsewhere}) {
        const int tick = each->Tick;
        EXPECT_TRUE(each->Until([&] { return each->Tick > tick + 30; })) << "the battle goes on";
        EXPECT_EQ(each->Connections, 0);
    }
}

// Of two people one lies about the result, and about his state of the battle. The server has every tick, and looks.
TEST_F(Strangers, WhoLiesIsLookedInto) {
    Stranger honest(Server), evil(Server);
    ASSERT_TRUE(Stranger::Enter({&honest, &evil}));
    std::vector<Stranger*> both{&honest, &evil};
    auto live = [&](const std::function<bool()>& test, int milliseconds) { // both say every tick that they do nothing
        return honest.Until(
            [&] {
                evil.Serve();
                for (Stranger* each : both) each->SayTick({TickInputFlags::Repeatable, {}, {}});
                return test();
            },
            milliseconds);
    };
    ASSERT_TRUE(live([&] { return honest.Tick > 100; }, 8000));
    honest.Say(ChecksumMessage{60, 1});
    evil.Say(ChecksumMessage{60, 2});
    ASSERT_TRUE(live([&] { return !honest.Mismatches.empty() && !evil.Mismatches.empty(); }, 10'000))
        << "neither has it right";
    auto isWhole = [](const Stranger& who) {
        return !who.Pieces.empty() &&
               who.Pieces.back().Offset + int(who.Pieces.back().Data.size()) == who.Pieces.back().Total;
    };
    EXPECT_TRUE(live([&] { return isWhole(honest) && isWhole(evil); }, 5000)) << "both get the server's";
}

// Beside a real player a liar changes neither the battle nor a reward, his own included.
TEST(StrangersAndPlayers, ALiarGainsNothing) {
    Crowd crowd({.NoBots = true, .TicketTimeout = 300'000});
    OnlinePlayer& ann = crowd.Add("Ann", "battle_royale_single", 1, 7);
    ASSERT_TRUE(crowd.All("SIGNED IN", 60));
    ASSERT_TRUE(crowd.Until(
        [&] { return crowd.Server.State().find("\"Players\": 1, \"State\": 1") != std::string::npos; }, 30));
    Stranger evil(crowd.Server);
    evil.Search(7);
    crowd.Server.Admin(R"({"Act": "fill"})");
    ASSERT_TRUE(evil.Follow());
    ASSERT_TRUE(crowd.Until([&] { return " " + evil.Room.RoomId + " " == ann.Said("JOINED"); }, 30));
    int told = 0;
    auto live = [&](const std::function<bool()>& test, int seconds) {
        return crowd.Until(
            [&] {
                evil.Serve();
                evil.SayTick({TickInputFlags::Repeatable, {}, {}});
                if (evil.Tick / 30 > told) evil.Say(ChecksumMessage{30 * (told = evil.Tick / 30), 666});
                return test();
            },
            seconds);
    };
    ASSERT_TRUE(live([&] { return ann.Count("SUM") >= 10; }, 90)) << crowd.LastWords();
    EXPECT_GT(evil.Mismatches.size(), 0u) << "the server has looked";

    client::BattleResult lie{true, evil.Room.RoomId, evil.Tick - 30, {}};
    for (const client::MatchPlayerPacket& player : evil.Room.Players) {
        client::BattlePlayerResult& told = lie.Players.emplace_back();
        told.Id = told.TeamId = player.Id;
        told.SelfRank = told.TeamRank = player.Id == evil.Id ? 1 : 20;
        told.KillNum = player.Id == evil.Id ? 15 : 0;
    }
    evil.Send(client::MatchPacketType::SyncResult, lie);
    evil.Send(client::MatchPacketType::LeaveRoom, client::Match::LeaveRoomReqPacket());
    ASSERT_TRUE(live([&] { return !evil.Rewards.empty(); }, 20)) << crowd.LastWords();
    EXPECT_EQ(evil.Rewards[0].Stars, 0);
    EXPECT_LT(evil.Rewards[0].Score, 100);

    const int sums = ann.Count("SUM");
    EXPECT_TRUE(crowd.Until([&] { return ann.Count("SUM") > sums + 3; }, 20)) << "her battle goes on";
    crowd.Server.Admin(R"({"Act": "end"})");
    EXPECT_TRUE(crowd.Until([&] { return ann.HasEnded(); }, 60)) << crowd.LastWords();
    EXPECT_EQ(ann.Said("END"), " errors 0 ") << "nobody has replaced her state";
    EXPECT_EQ(ann.Count("SETTLED"), 1);
}

} // namespace
} // namespace tests
