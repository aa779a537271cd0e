#include "client/net/battle_match_data.h"
#include "client/net/battle_result_data.h"
#include "client/net/match_utils.h"
#include "common/errors.h"
#include "tests/client/net/server_fixture.h"

using namespace client;

namespace tests {
namespace {

class Matchmaking : public ServerFixture {
  protected:
    Matchmaking()
        : ServerFixture(
              {.Referee = "none", .BotsFrom = 0, .FillAfter = 600'000, .TicketPollTimeout = 2000, .LeaveWait = 200}) {
        MatchUtils::InitMatchUtils();
        BattleMatchData::InitRoomData();
        Host().OnNetWorkError = [this] { Received += "NetworkError "; };
        Host().EnterRoom = [this] { Received += "EnterRoom "; };
        MatchUtils::SetQueueName("battle_royale_single");
        MatchUtils::SetPlayers({{Me.PlayerId, {}}});
        Wait(ServerUtils::UpdateServerInfoAsync({}, {}));
        EXPECT_TRUE(ServerUtils::Info);
    }
    void Find() {
        std::string ticket;
        MatchUtils::Match([&](bool ok, const std::string& text) { ticket = ok ? text : "refused: " + text; });
        ASSERT_TRUE(Until([&] { return !ticket.empty(); }));
        ASSERT_EQ(MatchManager::Instance().TicketId(), ticket);
        Server->Admin(R"({"Act": "fill"})");
        ASSERT_TRUE(Receives("OnMatchFound"));
    }
    void Join() {
        Find();
        ASSERT_TRUE(MatchUtils::Connect(BattleMatchData::Ip, BattleMatchData::Port));
        ASSERT_TRUE(Receives("EnterRoom"));
    }
    bool Leave() {
        std::optional<bool> left;
        MatchUtils::LeaveMatch([&](bool ok) { left = ok; });
        EXPECT_TRUE(Until([&] { return left.has_value(); }));
        return left.value_or(false);
    }
};

TEST_F(Matchmaking, JoinsARoomAndLeavesWithASettlement) {
    Join();
    EXPECT_EQ(BattleMatchData::Players.size(), 4u);
    EXPECT_EQ(BattleMatchData::Players[0].UserId, Me.PlayerId);
    EXPECT_EQ(BattleMatchData::Players[0].Flag, Me.PlayerId);
    EXPECT_EQ(BattleMatchData::Robots.size(), 3u);
    EXPECT_EQ(BattleMatchData::MapName, "SmallGame");
    EXPECT_TRUE(Wait(MatchUtils::CheckRoomAsync()));

    Server->Admin(R"({"Act": "start"})");
    ASSERT_TRUE(Until([] { return BattleMatchData::RoomState == wire::MatchRoomState::Playing; }));
    EXPECT_TRUE(Leave());
    EXPECT_TRUE(BattleResultData::HasSettlement);
    const wire::SettlePlayerPacket& settlement = BattleResultData::SettlementPacket;
    EXPECT_EQ(settlement.UserId, Me.PlayerId);
    EXPECT_EQ(settlement.Stars + settlement.Score + settlement.Gold, 0) << "the player had no hero";
    EXPECT_EQ(Received.find("NetworkError"), std::string::npos);
    EXPECT_FALSE(Wait(MatchUtils::CheckRoomAsync()));
}

TEST_F(Matchmaking, AnInvalidTokenAsksForANewLogin) {
    int asked = 0;
    Host().AskToLogInAgain = [&asked](const std::string&) { ++asked; };
    EXPECT_FALSE(Wait(MatchUtils::CheckRoomAsync()));
    EXPECT_EQ(asked, 0);
    Me.AccessToken = "unknown to the server";
    EXPECT_FALSE(Wait(MatchUtils::CheckRoomAsync()));
    EXPECT_EQ(asked, 1);
}

TEST_F(Matchmaking, TicketsWithoutPollingAreNotMatched) {
    const SignedIn other = SignIn();
    auto post = [&](const std::string& path, const std::string& body) {
        return engine::SendWeb({.Url = Server->BaseUrl() + path,
                                .Method = "POST",
                                .Headers = {{"user-token", other.AccessToken}},
                                .Body = body})
            .Wait()
            .Body;
    };
    const std::string answer = post(
        "/match/ticket/create", R"({"QueueName": "battle_royale_single", "Players": [{"id": )" +
                                    std::to_string(other.PlayerId) + R"(}], "Param": {"bot": false, "version": 5}})");
    ASSERT_NE(answer.find("TicketId"), std::string::npos) << answer;
    Until([] { return false; }, 2500); // the other player's client has stopped polling
    Find();
    EXPECT_EQ(post("/match/room/check", "{}").find("ServerIp"), std::string::npos);
}

TEST_F(Matchmaking, CanBeCancelledAndCompletedEarly) {
    std::optional<bool> done;
    auto tell = [&](bool ok) { done = ok; };
    MatchUtils::CancelMatch(tell);
    EXPECT_EQ(done, false) << "nothing to cancel";
    MatchUtils::Match({});
    ASSERT_TRUE(Until([] { return !MatchManager::Instance().TicketId().empty(); }));
    std::string refusal;
    MatchUtils::Match([&](bool, const std::string& text) { refusal = text; });
    EXPECT_EQ(refusal, "Already matchmaking, please wait or cancel.");
    done.reset();
    MatchUtils::CancelMatch(tell);
    ASSERT_TRUE(Until([&] { return done.has_value(); }));
    EXPECT_EQ(done, true);
    EXPECT_FALSE(Receives("Match_Timeout", 700));

    MatchUtils::Match({});
    ASSERT_TRUE(Until([] { return !MatchManager::Instance().TicketId().empty(); }));
    done.reset();
    MatchUtils::CompleteMatch(tell);
    EXPECT_TRUE(Receives("OnMatchFound"));
    EXPECT_EQ(done, true);
}

// After every failure the next match can be found.
TEST_F(Matchmaking, RecoversFromEveryFailure) {
    for (const auto& [how, isFound] : {std::pair(R"("refuse", "Text": "no")", false),
                                       {R"("rubbish")", true}, // a single failure is retried
                                       {R"("empty")", true},
                                       {R"("cut")", true}}) {
        Server->Admin(std::string(R"({"On": "/match/ticket/create", "Do": )") + how + "}");
        std::optional<bool> found;
        MatchUtils::Match([&](bool ok, const std::string&) { found = ok; });
        ASSERT_TRUE(Until([&] { return found.has_value(); })) << how;
        EXPECT_EQ(found, isFound) << how;
        EXPECT_EQ(MatchManager::Instance().IsMatching(), isFound) << how;
        MatchUtils::CancelMatch({});
    }
    struct Case {
        const char *Rule, *Received;
    };
    for (const Case& c : {
             Case{R"({"On": "match key", "Do": "refuse"})", "EnterRoom"}, // reconnects automatically
             Case{R"({"On": "match 1", "Do": "refuse", "Code": 2})", "OnMatchTimeout"},
             Case{R"({"On": "match 1", "Do": "cut"})", "EnterRoom"},
             Case{R"({"On": "match 3", "Do": "cut"})", "EnterRoom"},
         }) {
        Find();
        Server->Admin(c.Rule);
        ASSERT_TRUE(MatchUtils::Connect(BattleMatchData::Ip, BattleMatchData::Port)) << c.Rule;
        ASSERT_TRUE(Receives(c.Received, 15'000)) << c.Rule;
        MatchUtils::EndConnection();
        ASSERT_TRUE(Until([] { return !MatchUtils::InGaming && !MatchManager::Network().IsConnected(); })) << c.Rule;
        BattleMatchData::InitRoomData();
        Server->Admin(R"([{"Act": "clear"}, {"Act": "end"}])");
    }
    Join();
    Server->Admin(R"({"On": "match 2", "Do": "refuse", "Code": 3})");
    EXPECT_FALSE(Leave());
    MatchUtils::LeaveTimeout = 300;
    Server->Admin(R"([{"Act": "start"}, {"Act": "end"}, {"On": "match 7", "Do": "silence"}])");
    EXPECT_FALSE(Leave()) << "no settlement arrives";
    MatchUtils::LeaveTimeout = 15'000;
    EXPECT_TRUE(Receives("NetworkError"));

    Join();
    Server->Admin(R"({"Act": "kick", "User": )" + std::to_string(Me.PlayerId) + "}");
    EXPECT_TRUE(Receives("OnMatchDisconnected"));
    EXPECT_EQ(Received.find("NetworkError"), std::string::npos) << "a kick is no lost connection";
    BattleMatchData::InitRoomData();
    EXPECT_TRUE(Wait(MatchUtils::CheckRoomAsync())) << "the player can rejoin";
}

// The connection is lost in battle, and the server doesn't answer for a while: the client rejoins the same room by
// itself. If the battle has ended by then, the player is told.
TEST_F(Matchmaking, ReconnectsAfterALostConnection) {
    Join();
    MatchUtils::ReconnectInterval = 100;
    Server->Admin(R"({"Act": "start"})");
    ASSERT_TRUE(Until([] { return BattleMatchData::RoomState == wire::MatchRoomState::Playing; }));
    auto cut = [&] {
        Server->Admin(R"([{"On": "/match/room/check", "Do": "cut", "Times": 3}, {"Act": "drop", "User": )" +
                      std::to_string(Me.PlayerId) + "}]");
        EXPECT_TRUE(Until([] { return MatchFlow::Step() == MatchStep::Reconnecting; }));
    };
    cut();
    EXPECT_TRUE(Until([] { return MatchFlow::Step() != MatchStep::Reconnecting; }));
    EXPECT_TRUE(MatchManager::Network().IsConnected());
    EXPECT_FALSE(Receives("EnterRoom", 100)) << "it is the same room";
    EXPECT_EQ(Received.find("NetworkError"), std::string::npos);
    MatchFlow::EnterRoom();
    cut();
    Server->Admin(R"({"Act": "end"})");
    EXPECT_TRUE(Receives("NetworkError"));
    EXPECT_EQ(MatchUtils::WhyLost, "Match_Over");
    EXPECT_FALSE(MatchUtils::InGaming);
    MatchUtils::ReconnectInterval = 1000;
}

TEST_F(Matchmaking, PicksTheNearestNode) {
    ServerUtils::Info.reset();
    MatchServerData gone; // a node that answered only an earlier measurement
    gone.id = 99;
    gone.name = "Gone";
    ServerUtils::ActiveNodes = {gone};
    std::optional<bool> ok;
    common::Task<> check = ServerUtils::CheckBastNodeAsync([&](bool found) { ok = found; }, 1);
    ASSERT_TRUE(Until([&] { return check.IsDone(); }));
    ASSERT_EQ(ok, true);
    EXPECT_EQ(ServerUtils::BestNode.name, "Home");
    EXPECT_LT(ServerUtils::BestNode.rtt, 100);
    EXPECT_EQ(ServerUtils::Info->MatchUrl, Server->BaseUrl());

    Server->Admin(R"({"On": "/lobby/server/info/get", "Do": "refuse"})"); // by the chosen node, Home
    gone.lobbyUrl = Server->BaseUrl();
    ServerUtils::ActiveNodes.push_back(gone);
    ServerUtils::Info.reset();
    common::Task<> other = ServerUtils::CheckBastNodeAsync([&](bool found) { ok = found; }, 1);
    ASSERT_TRUE(Until([&] { return other.IsDone(); }));
    EXPECT_TRUE(ServerUtils::Info) << "another node answers";

    Server->Admin(R"([{"On": "echo", "Do": "delay", "Ms": 700}])"); // longer than a measurement with one round
    common::Task<> slow = ServerUtils::TestBestNodeAsync(1);
    ASSERT_TRUE(Until([&] { return slow.IsDone(); }));
    EXPECT_NE(ServerUtils::ActiveNodes.front().rtt, 999) << "it counts as silent";

    Server->Admin(R"([{"On": "echo", "Do": "silence", "Times": 0}])");
    ServerUtils::SetUnlockNodes("");
    ok.reset();
    common::Task<> failing = ServerUtils::CheckBastNodeAsync([&](bool found) { ok = found; }, 1);
    ASSERT_TRUE(Until([&] { return failing.IsDone(); }));
    EXPECT_EQ(ok, false);
    EXPECT_THROW(failing.Result(), common::InvalidOperationError);
}

} // namespace
} // namespace tests
