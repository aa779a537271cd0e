#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <httplib.h>
#include <poll.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <future>
#include <optional>
#include <thread>

#include "common/log.h"
#include "server/network/http_listener.h"
#include "sim/model/input.h"
#include "sim/model/runtime_player.h"
#include "tests/client/net/friend.h"
#include "tests/server/crowd.h"
#include "tests/server/fuzzing_client.h"
#include "tests/server/raw_client.h"
#include "wire/lobby_packets.h"
#include "wire/service_records.h"

// Altered clients, and programs that aren't clients at all, against the whole server: other players must not be
// affected.
namespace tests {
namespace {

using namespace lockstep;
using namespace wire;

class MisbehavingClients : public testing::Test {
  protected:
    // No battle is matched or started before the test says so, or all are there: on a busy machine clients may be late.
    MisbehavingClients() : Server({.BotsFrom = 300'000, .FillAfter = 600'000, .StartTimeout = 600'000}) {
        Server.Start();
    }
    static bool HasWholeSnapshot(const RawClient& client) {
        return !client.Pieces.empty() &&
               client.Pieces.back().Offset + int(client.Pieces.back().Data.size()) == client.Pieces.back().Total;
    }
    server::GameServer Server;
};

TEST_F(MisbehavingClients, CantStopBattlesWithLongJoinData) {
    RawClient honest(Server), cheater(Server), elsewhere(Server);
    ASSERT_TRUE(RawClient::Enter({&honest, &cheater}) && RawClient::Enter({&elsewhere}));
    auto join = [&](size_t tail) {
        auto data = sim::RuntimePlayer::ToByteArray({cheater.Id, 0, 1, 22});
        data.resize(data.size() + tail);
        return PlayerTickInput{TickInputFlags::None, {}, std::move(data)};
    };
    for (size_t tail : {1, 300, int(MaxTickData) - 16, int(MaxTickData) - 12})
        for (int i = 0; i < 10; ++i) {
            cheater.SendTick(join(tail));
            cheater.Until([] { return false; }, 20);
        }
    for (RawClient* each : {&honest, &elsewhere}) {
        const int tick = each->Tick;
        EXPECT_TRUE(each->Until([&] { return each->Tick > tick + 30; })) << "the battle goes on";
        EXPECT_EQ(each->Connections, 0);
    }
}

TEST_F(MisbehavingClients, CantDelayOthersBySlowRequests) {
    const RawClient slow(Server), quick(Server);
    Server.Admin(R"({"On": "/fcm/clear", "Do": "delay", "Ms": 3000})");
    auto late = std::async(std::launch::async, [&] { return slow.Post("/fcm/clear", ""); });
    while (Server.State().find("/fcm/clear") != std::string::npos) std::this_thread::yield();
    EXPECT_NE(quick.Post("/fcm/clear", ""), "");
    EXPECT_EQ(late.wait_for(std::chrono::seconds(0)), std::future_status::timeout);
    EXPECT_NE(late.get().find("true"), std::string::npos);
}

// Two clients report false checksums: the server sends them its own state.
TEST_F(MisbehavingClients, GetTheServersStateForWrongChecksums) {
    RawClient ann(Server), bob(Server);
    ASSERT_TRUE(RawClient::Enter({&ann, &bob}));
    int reported = 0;
    EXPECT_TRUE(ann.Until(
        [&] {
            bob.Serve();
            const bool isDue = ann.Tick / 30 > reported;
            if (isDue) reported = ann.Tick / 30;
            for (RawClient* each : {&ann, &bob}) {
                each->SendTick({TickInputFlags::Repeatable, {}, {}});
                if (isDue) each->SendSession(ChecksumMessage{30 * reported, 666});
            }
            return !bob.Mismatches.empty() && HasWholeSnapshot(ann) && HasWholeSnapshot(bob);
        },
        60'000));
}

// A result in which this client is first, with 15 kills, and the battle is over.
wire::BattleResult FalseResult(const RawClient& cheater, int tick) {
    wire::BattleResult falseResult{true, cheater.Room.RoomId, tick, {}};
    for (const wire::MatchPlayerPacket& player : cheater.Room.Players) {
        wire::BattlePlayerResult& entry = falseResult.Players.emplace_back();
        entry.Id = entry.TeamId = player.Id;
        entry.SelfRank = entry.TeamRank = player.Id == cheater.Id ? 1 : 20;
        entry.KillNum = player.Id == cheater.Id ? 15 : 0;
    }
    return falseResult;
}

using ReconnectingClients = MisbehavingClients;
// The client has restarted, and no other one is in the battle.
TEST_F(ReconnectingClients, GetASnapshotOfAnEmptyBattle) {
    RawClient ann(Server);
    ASSERT_TRUE(RawClient::Enter({&ann}));
    ASSERT_TRUE(ann.Until(
        [&] {
            ann.SendTick({TickInputFlags::Repeatable, {}, {}});
            return ann.Tick > 610;
        },
        60'000));
    Server.Admin(R"({"Act": "cut", "User": )" + std::to_string(ann.Id) + "}");
    ASSERT_TRUE(ann.Until([&] { return ann.Peer == 0; }));
    ASSERT_TRUE(ann.Connect(RawClient::Matches));
    ann.Send(MatchPacketType::JoinRoom, Match::JoinRoomReqPacket());
    ann.Join();
    ann.HasLostState = true;
    EXPECT_TRUE(ann.Until([&] {
        ann.SendTick({TickInputFlags::Repeatable, {}, {}});
        return HasWholeSnapshot(ann);
    }));
}

int OpenConnection(int port, const char* from = "127.0.0.1") {
    sockaddr_in own{}, to{};
    own.sin_family = AF_INET;
    inet_pton(AF_INET, from, &own.sin_addr);
    to.sin_family = AF_INET;
    to.sin_port = htons(uint16_t(port));
    to.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    const int caller = socket(AF_INET, SOCK_STREAM, 0);
    EXPECT_EQ(bind(caller, reinterpret_cast<sockaddr*>(&own), sizeof own), 0);
    EXPECT_EQ(connect(caller, reinterpret_cast<sockaddr*>(&to), sizeof to), 0);
    return caller;
}

// One client takes all connections with requests that are never answered. The server is a process of its own, with a
// low limit of connections.
TEST(HttpConnections, SlowRequestsDontUseUpAll) {
    int portPipe[2];
    ASSERT_EQ(pipe(portPipe), 0);
    const pid_t server = fork();
    if (server == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL); // ends it with this process
        const rlimit few{400, 400};
        setrlimit(RLIMIT_NOFILE, &few);
        auto quick = [](server::HttpRequest& request) {
            return request.Path == "/quick" ? std::optional(server::HttpAnswer()) : std::nullopt;
        };
        auto never = [](const server::HttpRequest&) {
            pause();
            return server::HttpAnswer();
        };
        server::HttpListener door(1, quick, never, [](const server::HttpRequest&, size_t) {});
        const int port = door.Bind("127.0.0.1", 0) ? door.Port() : 0;
        door.Start();
        if (write(portPipe[1], &port, sizeof port) == sizeof port) pause();
        _exit(0);
    }
    int port = 0;
    EXPECT_EQ(read(portPipe[0], &port, sizeof port), ssize_t(sizeof port));
    auto ask = [&](const std::string& path, const char* from) {
        const std::string text = "GET " + path + " HTTP/1.1\r\nHost: here\r\n\r\n";
        const int caller = OpenConnection(port, from);
        EXPECT_EQ(send(caller, text.data(), text.size(), MSG_NOSIGNAL), ssize_t(text.size()));
        return caller;
    };
    std::vector<int> callers;
    for (int i = 0; i < 300; ++i) callers.push_back(ask("/slow", "127.0.0.2"));
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    for (int i = 0; i < 20; ++i) {
        callers.push_back(ask("/quick", "127.0.0.1"));
        char answer[13] = {};
        EXPECT_EQ(recv(callers.back(), answer, 12, MSG_WAITALL), 12);
        EXPECT_STREQ(answer, "HTTP/1.1 200");
    }
    kill(server, SIGKILL);
    waitpid(server, nullptr, 0);
    for (int each : callers) close(each);
    for (int each : portPipe) close(each);
}

// Many slow requests come from one address.
TEST(ClientsAtOneAddress, DelayOnlyEachOther) {
    server::GameServer server({.IsBehindProxy = true, .ExemptsLocalhost = false});
    server.Start();
    server.Admin(R"([{"On": "/analytics", "Do": "delay", "Ms": 500, "Times": 0},
                     {"On": "/auth/password", "Do": "delay", "Ms": 500, "Times": 0}])");
    auto ask = [&](const char* from, const std::string& what) {
        const int caller = OpenConnection(server.Port());
        const std::string text =
            what + " HTTP/1.1\r\nHost: here\r\nX-Forwarded-For: " + from + "\r\nContent-Length: 2\r\n\r\n{}";
        EXPECT_EQ(send(caller, text.data(), text.size(), MSG_NOSIGNAL), ssize_t(text.size()));
        return caller;
    };
    std::vector<int> callers;
    auto comesFirst = [&](const char* from, const char* longOnes) { // the request of a new client
        for (int i = 0; i < 500; ++i) callers.push_back(ask("2.2.2.2", longOnes));
        const int last = callers.back();
        callers.push_back(ask(from, "POST /auth/anonymous"));
        pollfd answers[] = {{callers.back(), POLLIN, 0}, {last, POLLIN, 0}};
        return poll(answers, 2, 20'000) >= 1 && answers[0].revents && !answers[1].revents;
    };
    EXPECT_TRUE(comesFirst("2.2.2.2", "POST /auth/password")) << "passwords have a queue of their own";
    EXPECT_TRUE(comesFirst("1.1.1.1", "POST /analytics"));
    for (int caller : callers) close(caller);
}

// Parsing takes time, even for requests of unknown clients.
TEST_F(MisbehavingClients, CantSendOversizedRequests) {
    std::string values = "[1";
    while (values.size() < 5000) values += ",1";
    httplib::Client http("127.0.0.1", Server.Port());
    auto post = [&](const char* path, const std::string& body) {
        const auto answer = http.Post(path, body, "application/json");
        return answer ? answer->status : 0;
    };
    EXPECT_EQ(post("/analytics", "\"" + std::string(5000, 'a') + "\""), 200);
    EXPECT_NE(post("/analytics", "\"" + std::string(9000, 'a') + "\""), 200);
    EXPECT_EQ(post("/analytics", values + "]"), 400);
    EXPECT_EQ(post("/report", "\"how a game has crashed\""), 200);
    EXPECT_NE(Server.State().find("how a game has crashed"), std::string::npos);
}

TEST_F(MisbehavingClients, CantFloodAPlayerWithMessages) {
    RawClient honest(Server);
    ASSERT_TRUE(honest.Connect(RawClient::Teams));
    std::vector<std::unique_ptr<RawClient>> others;
    for (int i = 0; i < 30; ++i) {
        others.push_back(std::make_unique<RawClient>(Server));
        ASSERT_TRUE(others.back()->Connect(RawClient::Teams));
    }
    const std::string words = common::ToJson(ChatContent::Create(ChatContentType::Text, std::string(960, 'a')));
    honest.Received = 0;
    for (auto& each : others)
        for (int i = 0; i < 10; ++i)
            each->Send(LobbyPacketType::OpChat, ChatReqPacket{ChatMsgChannel::Private, honest.Id, words});
    honest.Until([] { return false; }, 1000);
    EXPECT_GT(honest.Received, 90'000u);
    EXPECT_LT(honest.Received, 150'000u) << "300 messages were sent";
}

// Messages to all, from ten clients, go out once for each receiver.
TEST_F(MisbehavingClients, CantFloodTheChatToAll) {
    std::vector<std::unique_ptr<RawClient>> all;
    for (int i = 0; i < 150; ++i) {
        all.push_back(std::make_unique<RawClient>(Server));
        ASSERT_TRUE(all.back()->Connect(RawClient::Teams));
    }
    for (auto& each : all) each->Received = 0;
    const std::string words(500, 'a');
    for (int i = 0; i < 120; ++i)
        all[size_t(i % 10)]->Send(LobbyPacketType::OpChat, ChatReqPacket{ChatMsgChannel::PublicWorld, 0, words});
    size_t received = 0;
    for (int turn = 0; turn < 5; ++turn)
        for (auto& each : all) each->Until([] { return false; }, 1);
    for (auto& each : all) received += each->Received;
    EXPECT_GT(received, 1'000'000u);
    EXPECT_LT(received, 5'000'000u) << "unlimited it would be nine million bytes";
}

struct FullServer : testing::Test {
    // Connects players at this address until one is refused, and returns their number.
    size_t Fill(const char* from) {
        const size_t before = m_crowd.size();
        while (m_crowd.emplace_back(std::make_unique<RawClient>(Server, from))->Connect(RawClient::Matches)) {
        }
        m_crowd.pop_back();
        return m_crowd.size() - before;
    }
    void SetUp() override { Server.Start(); }
    server::GameServer Server{{.MaxPlayers = 250}};

  private:
    std::vector<std::unique_ptr<RawClient>> m_crowd;
};

// An address gets as many places as it leaves free, but always a hundred.
TEST_F(FullServer, KeepsPlacesForOtherAddresses) {
    EXPECT_EQ(Fill("127.0.0.2"), 125u);
    EXPECT_EQ(Fill("127.0.0.3"), 100u);
    const std::string search = R"({"QueueName":"battle_royale_single"})";
    const RawClient late(Server);
    EXPECT_NE(late.Post("/match/ticket/create", search).find("TicketId"), std::string::npos);
    EXPECT_EQ(Fill("127.0.0.4"), 25u);
    EXPECT_NE(late.Post("/match/ticket/create", search).find(wire::ServerFull), std::string::npos);
}

// Otherwise an address could get all places by joining battles in turn, and return to them at once.
TEST_F(FullServer, KeepsPlacesOfAbsentPlayersCounted) {
    RawClient ann(Server, "127.0.0.2"), ben(Server, "127.0.0.2");
    ASSERT_TRUE(RawClient::Enter({&ann, &ben}));
    for (RawClient* each : {&ann, &ben}) {
        Server.Admin(R"({"Act": "drop", "Where": "match", "User": )" + std::to_string(each->Id) + "}");
        ASSERT_TRUE(each->Until([&] { return each->Peer == 0; }, 5000));
    }
    EXPECT_EQ(Fill("127.0.0.2"), 123u);
    EXPECT_EQ(Fill("127.0.0.3") + Fill("127.0.0.4"), 125u);
    RawClient moved(Server, "127.0.0.5");
    moved.Token = ann.Token;
    EXPECT_TRUE(moved.Connect(RawClient::Matches));
    EXPECT_TRUE(ben.JoinMatch() && ben.Leave());
    Server.Admin(R"({"Act": "drop", "Where": "match", "User": )" + std::to_string(ben.Id) + "}");
    EXPECT_EQ(Fill("127.0.0.2"), 0u);
    EXPECT_EQ(Fill("127.0.0.6"), 1u);
}

// The latest packet of this type from the lobby's port; without one, the given default.
template <class P>
P Last(const RawClient& client, LobbyPacketType type, P packet) {
    for (const wire::Bytes& each : client.LobbyPackets) {
        PacketReader reader(each);
        LobbyPacketType packetType{};
        reader.Get(packetType);
        if (packetType == type) reader.Get(packet);
    }
    return packet;
}

int32_t MakeTeam(RawClient& host, bool isOpen) {
    host.Send(LobbyPacketType::OpCreateRoom, CreateRoomReqPacket{"Friends", "battle_royale_team", 3, isOpen, 0, "", 1});
    int32_t room = 0;
    EXPECT_TRUE(host.Until(
        [&] { return (room = Last(host, LobbyPacketType::OpCreateRoom, CreateRoomRetPacket()).RoomId) != 0; }));
    return room;
}

// One member's change causes larger messages to all members.
TEST_F(MisbehavingClients, CantFloodOthersByTeamChanges) {
    std::vector<std::unique_ptr<RawClient>> crowd;
    auto make = [&](const char* address) {
        int32_t room = 0;
        for (int i = 0; i < 3; ++i) {
            RawClient& client = *crowd.emplace_back(std::make_unique<RawClient>(Server, address));
            ASSERT_TRUE(client.Connect(RawClient::Teams));
            if (i == 0) room = MakeTeam(client, false);
            client.Send(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{room, "", 1});
        }
    };
    make("127.0.0.3");
    RawClient &host = *crowd[0], &member = *crowd[2];
    for (int i = 0; i < 20; ++i) make("127.0.0.2");
    auto change = [](RawClient& client, int32_t stars, size_t bytes) {
        const std::string data = "{\"a\":\"" + std::string(bytes, 'a') + "\"}";
        client.Send(LobbyPacketType::OpUpdateRoom, UpdateRoomReqPacket{LobbyRoomState::Waiting, false, stars, data});
    };
    for (auto& each : crowd) {
        each->Serve();
        each->Received = 0;
    }
    int inTime = 0;
    for (int turn = 1; turn <= 40; ++turn) {
        for (size_t i = 3; i < crowd.size(); i += 3) change(*crowd[i], turn, 2000);
        if (turn % 10 == 0) change(host, turn, 0);
        member.Until([] { return false; }, 50);
        for (auto& each : crowd) each->Serve();
        inTime += turn % 10 == 9 && Last(member, LobbyPacketType::UpdateRoom, LobbyRoomPacket()).ReqStars == turn - 9;
    }
    size_t received = 0;
    for (auto& each : crowd) received += each->Received;
    EXPECT_EQ(inTime, 4) << "rare changes are sent in time";
    EXPECT_LT(received, 4'000'000u) << "unlimited it would be ten million bytes";
}

// A hundred players, two a second. Six of ten share six addresses, as in a phone network.
TEST(ClientsAtOneAddress, AreMatchedLikeAllOthers) {
    server::GameServer server({.StartTimeout = 600'000});
    server.Start();
    std::vector<std::unique_ptr<RawClient>> people;
    for (int i = 0; i < 100; ++i) {
        const std::string from = "127.0.0." + std::to_string(i % 10 < 6 ? 2 + i % 10 : 10 + i);
        ASSERT_TRUE(people.emplace_back(std::make_unique<RawClient>(server, from))->Connect(RawClient::Teams));
    }
    const auto begun = std::chrono::steady_clock::now();
    int64_t skipped = 0; // ms
    for (size_t i = 0; i < 120; ++i) {
        if (i < 100) people[i]->Search(1);
        const std::chrono::duration<double, std::milli> passed = std::chrono::steady_clock::now() - begun;
        const int64_t left = std::max<int64_t>(0, int64_t(i + 1) * 500 - skipped - int64_t(passed.count()));
        skipped += left;
        server.Admin(R"({"Act": "skip", "Ms": )" + std::to_string(left) + "}");
        people[0]->Until([] { return false; }, 15); // gives the server time for a turn
        EXPECT_TRUE(i < 21 || people[i - 21]->HasMatch()) << "waiting for more than ten seconds";
    }
    int met = 0;
    const std::string state = server.State();
    const auto document = common::JsonDocument::Parse(state, "state");
    for (const auto& room : *document.Root().Find("MatchRooms")) {
        int here = 0;
        for (const auto& player : *room.Find("Room")->Find("Players")) here += !player.Find("Art")->AsBool();
        met += here * (here - 1);
    }
    EXPECT_GT(met / 100, 17) << "other players met, on average";
}

// A member leaves as the search begins, and the host's client doesn't react to the match.
TEST_F(MisbehavingClients, CantKeepTheTeamFromItsBattle) {
    RawClient host(Server), member(Server), cheater(Server);
    const std::vector<RawClient*> team{&host, &member, &cheater};
    for (RawClient* each : team) ASSERT_TRUE(each->Connect(RawClient::Teams));
    const int32_t room = MakeTeam(host, true);
    std::string people;
    for (RawClient* each : team) {
        each->Send(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{room, "", 1});
        each->Send(LobbyPacketType::OpUpdatePlayer, UpdatePlayerReqPacket{LobbyPlayerState::Ready, 0, 0, ""});
        people += (people.empty() ? "{\"id\":" : ",{\"id\":") + std::to_string(each->Id) + ",\"CustomData\":\"" +
                  std::string(1000, 'a') + "\"}";
        each->Until([] { return false; }, 300);
    }
    auto isNow = [](RawClient& client, LobbyRoomState state) {
        return client.Until(
            [&] { return Last(client, LobbyPacketType::UpdateRoom, LobbyRoomPacket()).State == state; });
    };
    const UpdateRoomReqPacket search{LobbyRoomState::Matching, true, 0, ""};
    host.Send(LobbyPacketType::OpUpdateRoom, search);
    ASSERT_TRUE(isNow(cheater, LobbyRoomState::Matching));
    cheater.Send(LobbyPacketType::OpLeaveRoom, Lobby::LeaveRoomReqPacket());
    ASSERT_TRUE(
        host.Until([&] { return Last(host, LobbyPacketType::UpdateRoom, LobbyRoomPacket()).Players.size() == 2; }));
    auto create = [&](const std::string& version) {
        return host.Post("/match/ticket/create", R"({"QueueName":"battle_royale_team","Players":[)" + people +
                                                     R"(],"Param":{"version":)" + version + "}}");
    };
    EXPECT_NE(create("2").find("NotAllPlayerReady"), std::string::npos) << "the others have another version";
    EXPECT_NE(create("1").find("TicketId"), std::string::npos);
    Server.Admin(R"({"Act": "fill"})");
    EXPECT_TRUE(isNow(member, LobbyRoomState::Playing));
    host.LobbyPackets.clear();
    host.Send(LobbyPacketType::OpUpdateRoom, search); // the client doesn't know the match yet
    ASSERT_TRUE(host.Until([&] {
        return Last(host, LobbyPacketType::OpUpdateRoom, UpdateRoomRetPacket{UpdateRoomRetCode::NotAllPlayerReady})
                   .Code == UpdateRoomRetCode::Success;
    }));
    EXPECT_EQ(Last(host, LobbyPacketType::UpdateRoom, LobbyRoomPacket()).State, LobbyRoomState::Playing);
    ASSERT_TRUE(member.JoinMatch());
    Server.Admin(R"({"Act": "start"})");
    ASSERT_TRUE(member.Until([&] { return member.Room.State == MatchRoomState::Playing; }));
    EXPECT_TRUE(host.JoinMatch()) << "disconnected when the battle began";
}

// When the host's restarted client returns to the battle, the team is playing again: others mustn't join it and wait.
// That holds although one member isn't in the battle.
TEST_F(ReconnectingClients, ReturnToTheTeamsBattleAsHost) {
    RawClient host(Server), late(Server);
    ASSERT_TRUE(host.Connect(RawClient::Teams) && late.Connect(RawClient::Teams));
    const int32_t team = MakeTeam(host, true);
    auto room = [&] { return Last(host, LobbyPacketType::UpdateRoom, LobbyRoomPacket()); };
    for (RawClient* each : {&host, &late}) { // the first one becomes host
        const size_t others = room().Players.size();
        each->Send(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{team, "", 1});
        ASSERT_TRUE(host.Until([&] {
            late.Serve();
            return room().Players.size() > others;
        }));
    }
    host.Search(4991);
    Server.Admin(R"({"Act": "fill"})");
    ASSERT_TRUE(host.Until([&] { return host.HasMatch(); }));
    host.Send(LobbyPacketType::OpUpdateRoom, UpdateRoomReqPacket{LobbyRoomState::Playing, true, 0, ""});
    host.Send(LobbyPacketType::OpUpdatePlayer, UpdatePlayerReqPacket{LobbyPlayerState::Playing, 0, 0, ""});
    EXPECT_TRUE(host.Until(
        [&] { return room().State == LobbyRoomState::Playing && room().Players[0].State == LobbyPlayerState::Playing; },
        3000));
}

// Private teams can't be found by trying numbers, and removed members can't return.
TEST_F(MisbehavingClients, CantEnterPrivateTeams) {
    RawClient host(Server), cheater(Server, "127.0.0.5");
    ASSERT_TRUE(host.Connect(RawClient::Teams) && cheater.Connect(RawClient::Teams));
    const int32_t room = MakeTeam(host, false);
    auto enter = [&](RawClient& client, int32_t code = 0) {
        client.LobbyPackets.clear();
        client.Send(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{code ? code : room, "", 1});
        EXPECT_TRUE(client.Until([&] {
            return !client.LobbyPackets.empty() &&
                   client.LobbyPackets.back().at(0) == std::byte(LobbyPacketType::OpJoinRoom);
        }));
        return Last(client, LobbyPacketType::OpJoinRoom, Lobby::JoinRoomRetPacket()).Code;
    };
    ASSERT_EQ(enter(host), Lobby::JoinRoomRetCode::Success);
    const std::string id = std::to_string(room);
    EXPECT_EQ(cheater.Post("/recruit/list/refresh", "[\"" + id + "\"]").find(id), std::string::npos);
    EXPECT_EQ(enter(cheater), Lobby::JoinRoomRetCode::Success) << "by the room's number";
    host.Send(LobbyPacketType::OpKickOut, KickOutReqPacket{cheater.Id});
    host.Until([] { return false; }, 300);
    EXPECT_EQ(enter(cheater), Lobby::JoinRoomRetCode::RoomNotFound);
    EXPECT_NE(cheater.Post("/room/get", "{\"RoomId\":" + id + "}").find("Join room failed"), std::string::npos);
    auto invite = [&](const RawClient& guest) {
        const std::string words = common::ToJson(ChatContent::Create(ChatContentType::Invite, id));
        host.Send(LobbyPacketType::OpChat, ChatReqPacket{ChatMsgChannel::Private, guest.Id, words});
        host.Until([] { return false; }, 300);
    };
    invite(cheater);
    EXPECT_EQ(enter(cheater), Lobby::JoinRoomRetCode::Success) << "the host has invited the player again";

    // The host reconnects from another network. The other member must not have become the owner.
    ASSERT_TRUE(host.Connect(RawClient::Teams));
    cheater.LobbyPackets.clear();
    cheater.Send(LobbyPacketType::OpKickOut, KickOutReqPacket{host.Id});
    ASSERT_TRUE(cheater.Until([&] {
        return Last(cheater, LobbyPacketType::OpKickOut, KickOutRetPacket()).Code ==
               KickOutRetCode::NotEnoughPermission;
    }));
    EXPECT_EQ(enter(host), Lobby::JoinRoomRetCode::Success);
    EXPECT_TRUE(
        cheater.Until([&] { return Last(cheater, LobbyPacketType::UpdateRoom, LobbyRoomPacket()).HostId == host.Id; }));

    RawClient guesser(Server, "127.0.0.6");
    ASSERT_TRUE(guesser.Connect(RawClient::Teams));
    for (int i = 1; i <= 22; ++i) EXPECT_EQ(enter(guesser, i), Lobby::JoinRoomRetCode::RoomNotFound);
    EXPECT_EQ(enter(guesser), Lobby::JoinRoomRetCode::RoomNotFound) << "too many numbers tried";
}

TEST_F(MisbehavingClients, CantInviteAgainstPrivacySettings) {
    RawClient honest(Server), cheater(Server);
    ASSERT_TRUE(honest.Connect(RawClient::Teams) && cheater.Connect(RawClient::Teams));
    auto invite = [&](const std::string& words) {
        cheater.Until([] { return false; }, 600); // stays below the rate limit for messages
        honest.LobbyPackets.clear();
        cheater.Send(LobbyPacketType::OpChat, ChatReqPacket{ChatMsgChannel::Private, honest.Id, words});
        honest.Until([&] { return !honest.LobbyPackets.empty(); }, 300);
        return Last(honest, LobbyPacketType::ChatMsg, ChatMsgPacket()).Content == words;
    };
    const std::string usual = common::ToJson(ChatContent::Create(ChatContentType::Invite, "123456"));
    EXPECT_TRUE(invite(usual));
    honest.Post("/v1/client/account/privacy", R"({"allowTeamInvitations": false})");
    for (const std::string& words : {usual, std::string(R"({"contentType":3,"contentValue":123456})"),
                                     std::string(R"({"contentType":0,"contentType":3,"contentValue":"123456"})"),
                                     std::string(R"({"ContentType":0,"contentType":3,"contentValue":"123456"})")})
        EXPECT_FALSE(invite(words)) << words;
}

TEST_F(MisbehavingClients, CantManageOthersSquads) {
    RawClient ann(Server), eve(Server);
    Server.Admin(R"({"Act": "give", "Items": [1, 5000], "User": )" + std::to_string(ann.Id) + "}");
    ann.Post("/v1/client/squad/found", R"({"name": "Gulls ", "icon": 1})");
    auto act = [](const RawClient& client, const char* what, const std::string& with) {
        return client.Post(std::string("/v1/client/squad/") + what, with).find(R"("success":true)") !=
               std::string::npos;
    };
    const std::string squad = R"({"id": 1})", member = R"({"userId": )" + std::to_string(eve.Id) + "}";
    EXPECT_TRUE(act(eve, "join", squad)) << "possible before the first battle";
    EXPECT_FALSE(act(eve, "remove", member));
    EXPECT_TRUE(act(ann, "remove", member) && act(ann, "remove", member)) << "a repeated request succeeds, too";
    EXPECT_FALSE(act(eve, "join", squad)) << "removed members can't return at once";
    Server.Admin(R"({"Act": "skip", "Ms": 90000000})");
    const std::string session = R"({"sessionToken":")" + eve.Session + "\"}"; // the access token has expired
    eve.Token = common::FromJson<SignedIn>(eve.Post("/auth/anonymous", session)).AccessToken;
    EXPECT_TRUE(act(eve, "join", squad)) << "but the next day";
}

// Other clients look up the ids of a player's looks in their tables.
TEST_F(MisbehavingClients, CantChooseUnownedLooks) {
    const RawClient eve(Server);
    auto isTaken = [&](const std::string& look) {
        const std::string answer = eve.Post("/v1/client/lobby/profile", "{" + look + "}");
        return answer.find(look) != answer.npos;
    };
    for (const char* look : {"\"killEffectId\":4310", "\"killEffectId\":0", "\"boxSkinId\":2", "\"frameItemId\":802001",
                             "\"avatarItemId\":801001", "\"avatarItemId\":0"})
        EXPECT_TRUE(isTaken(look)) << look;
    for (const char* look : {"\"killEffectId\":8009", "\"killEffectId\":-1", "\"boxSkinId\":99",
                             "\"frameItemId\":802002", "\"frameItemId\":801001", "\"avatarItemId\":801005",
                             "\"avatarItemId\":7", "\"skinId\":100102", "\"avatarId\":1"})
        EXPECT_FALSE(isTaken(look)) << look;
}

TEST_F(MisbehavingClients, CantUseTokensAfterSignOut) {
    RawClient ann(Server);
    ASSERT_TRUE(ann.Connect(RawClient::Teams));
    const std::string path = "/v1/client/account/privacy", refused = "You are not signed in.";
    ASSERT_EQ(ann.Post(path, "{}").find(refused), std::string::npos);
    ann.Post("/auth/sign-out", R"({"sessionToken":")" + ann.Session + "\"}");
    EXPECT_NE(ann.Post(path, "{}").find(refused), std::string::npos);
    EXPECT_TRUE(ann.Until([&] { return ann.Peer == 0; })) << "sign-out closes the connection";
    EXPECT_FALSE(ann.Connect(RawClient::Matches));
}

TEST_F(MisbehavingClients, CantMultiplyAnswersByRepeatedIds) {
    RawClient host(Server);
    ASSERT_TRUE(host.Connect(RawClient::Teams));
    host.Send(LobbyPacketType::OpCreateRoom, CreateRoomReqPacket{"Come", "battle_royale_team", 3, true, 0,
                                                                 "{\"a\":\"" + std::string(400, 'a') + "\"}", 1});
    int32_t made = 0;
    ASSERT_TRUE(host.Until(
        [&] { return (made = Last(host, LobbyPacketType::OpCreateRoom, CreateRoomRetPacket()).RoomId) != 0; }));
    host.Send(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{made, "", 1});
    auto list = [&] { return host.Post("/recruit/list/filter", R"({"Count":8,"QueueName":"","Stars":0})"); };
    ASSERT_TRUE(host.Until([&] { return list().size() > 400; }));
    const std::string room = list(), id = room.substr(room.find("\"id\":") + 5, 6);
    std::string body = "[\"" + id + "\"";
    for (int i = 0; i < 800; ++i) body += ",\"" + id + "\"";
    const std::string listed = host.Post("/recruit/list/refresh", body + "]");
    EXPECT_GT(listed.size(), 400u);
    EXPECT_LT(listed.size(), 1000u);
}

// A server doesn't answer an echo. Otherwise two servers could answer each other forever.
TEST_F(MisbehavingClients, CantMakeEchoServersAnswerEachOther) {
    wire::UdpSocket asker("127.0.0.1");
    wire::UdpSocket::Datagram echo;
    auto ask = [&](const wire::Bytes& data) {
        asker.Send("127.0.0.1", Server.Port() + 1, data);
        for (int i = 0; i < 100; ++i, std::this_thread::sleep_for(std::chrono::milliseconds(5)))
            if (asker.Receive(echo)) return true;
        return false;
    };
    ASSERT_TRUE(ask(wire::Bytes(8, std::byte(7))));
    EXPECT_TRUE(std::equal(echo.Data.begin(), echo.Data.begin() + 8, wire::Bytes(8, std::byte(7)).begin()));
    EXPECT_FALSE(ask(wire::Bytes(echo.Data)));
}

TEST_F(MisbehavingClients, CantTakeOthersNames) {
    const RawClient ann(Server), bob(Server);
    const std::string signUp = R"({"username":"Ann","password":"my secret","isLogin":false})";
    EXPECT_NE(ann.Post("/auth/password", signUp).find("playerId"), std::string::npos);
    const std::string taken = "This name is taken.";
    auto rename = [&](const char* name) {
        return bob.Post("/v1/client/lobby/profile", std::string(R"({"userName":")") + name + "\"}");
    };
    EXPECT_NE(rename("Ann").find(taken), std::string::npos);
    EXPECT_EQ(rename("Bob").find(taken), std::string::npos);
    EXPECT_EQ(rename("Bob").find(taken), std::string::npos) << "the player's own name";
    EXPECT_NE(ann.Post("/auth/password", R"({"username":"Bob","password":"my secret","isLogin":false})").find(taken),
              std::string::npos);
}

// Three fuzzing clients play in the same battle as an honest one, and another battle runs beside it: neither may be
// affected. FUZZING=SECONDS runs longer.
class FuzzingClients : public MisbehavingClients {
  protected:
    void Battle(double seconds, uint32_t seed);
    void CheckHonest(const RawClient& client, int tick, double time);
};

void FuzzingClients::Battle(double seconds, uint32_t seed) {
    RawClient honest(Server), elsewhere(Server);
    std::vector<std::unique_ptr<FuzzingClient>> fuzzers;
    std::vector<RawClient*> together{&honest};
    for (uint32_t i = 0; i < 3; ++i)
        together.push_back(&fuzzers.emplace_back(std::make_unique<FuzzingClient>(Server, 3 * seed + i))->InBattle);
    ASSERT_TRUE(RawClient::Enter(together) && RawClient::Enter({&elsewhere}));
    std::atomic<bool> ends = false;
    std::vector<std::thread> threads;
    for (auto& fuzzer : fuzzers)
        threads.emplace_back([&ends, &fuzzer] {
            for (; !ends; std::this_thread::sleep_for(std::chrono::milliseconds(10))) fuzzer->Step();
            fuzzer->InBattle.Post("/v1/client/account/fall", "{}"); // deletes the account in the middle of the battle
        });
    using Clock = std::chrono::steady_clock;
    const auto begun = Clock::now();
    auto passed = [&] { return std::chrono::duration<double>(Clock::now() - begun).count(); };
    const int ticks[] = {honest.Tick, elsewhere.Tick};
    honest.Received = elsewhere.Received = 0;
    int asked = 0;
    while (passed() < seconds) {
        for (RawClient* each : {&honest, &elsewhere}) {
            each->Serve();
            each->SendTick({TickInputFlags::Repeatable, sim::Input().ToByteArray(), {}});
        }
        if (passed() > asked) {
            ++asked;
            Server.Admin(R"({"Act": "fill"})"); // also for the fuzzing clients' own searches
            EXPECT_NE(honest.Post("/match/room/check", "{}").find("ServerPort"), std::string::npos);
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    const double time = passed();
    ends = true;
    for (std::thread& thread : threads) thread.join();
    CheckHonest(honest, ticks[0], time);
    CheckHonest(elsewhere, ticks[1], time);
}

void FuzzingClients::CheckHonest(const RawClient& client, int tick, double time) {
    EXPECT_EQ(client.Connections, 0);
    EXPECT_GT(client.Tick - tick, int(time * 30 * 0.9)) << "the battle goes on in time";
    EXPECT_LT(double(client.Received) / time, 30'000.) << "bytes a second";
    EXPECT_EQ(client.Room.State, MatchRoomState::Playing);
    EXPECT_TRUE(client.Rewards.empty() && client.Mismatches.empty());
    EXPECT_EQ(client.ForgedCommands, 0) << "forged commands";
}

TEST_F(FuzzingClients, DontDisturbBattles) {
    common::SimLog::Init({}, {}, {}, {});
    const char* wanted = std::getenv("FUZZING");
    constexpr double Longest = 100;
    uint32_t seed = 1;
    for (double left = wanted ? std::atof(wanted) : 8; left > 0 && !HasFailure(); left -= Longest) {
        SCOPED_TRACE("battle " + std::to_string(seed));
        Battle(std::min(left, Longest), seed++);
    }
    common::SimLog::Reset();
}

// What fuzzing clients send may reach other clients only as actions of their own heroes, and causes no errors there.
TEST(FuzzingClientsOnline, CauseNoErrorsInOtherClients) {
    const char* wanted = std::getenv("FUZZING");
    Crowd crowd({.NoBots = true, .TicketTimeout = 300'000});
    for (const char* name : {"Ann", "Ben"}) crowd.Add(name, "battle_royale_single", 1, 7);
    ASSERT_TRUE(crowd.All("SIGNED IN"));
    ASSERT_TRUE(crowd.Search(2)) << crowd.LastWords();
    std::vector<std::unique_ptr<FuzzingClient>> fuzzers;
    for (uint32_t seed = 1; seed <= 3; ++seed) {
        fuzzers.push_back(std::make_unique<FuzzingClient>(crowd.Server, seed));
        fuzzers.back()->InBattle.Search(7);
    }
    crowd.Server.Admin(R"({"Act": "fill"})");
    for (auto& each : fuzzers) ASSERT_TRUE(each->InBattle.JoinMatch());
    ASSERT_TRUE(crowd.All("JOINED")) << crowd.LastWords();
    ASSERT_EQ(" " + fuzzers[0]->InBattle.Room.RoomId + " ", crowd.Players[1]->Printed("JOINED"));
    std::atomic<bool> ends = false;
    std::vector<std::thread> threads;
    for (auto& fuzzer : fuzzers)
        threads.emplace_back([&ends, &fuzzer] {
            for (; !ends; std::this_thread::sleep_for(std::chrono::milliseconds(10))) fuzzer->Step();
        });
    crowd.Until([] { return false; }, wanted ? std::atoi(wanted) : 25);
    ends = true;
    for (std::thread& thread : threads) thread.join();
    crowd.Server.Admin(R"({"Act": "end"})");
    EXPECT_TRUE(crowd.All("END")) << crowd.LastWords();
    for (auto& player : crowd.Players) {
        EXPECT_EQ(player->Printed("END"), " errors 0 ") << crowd.LastWords();
        EXPECT_EQ(player->Count("LOST"), 0);
        EXPECT_GT(player->Count("SUM"), 10);
    }
    EXPECT_EQ(crowd.Compare().Different, 0);
}

// Beside a real client, false results and checksums change neither the battle nor a reward.
TEST(FalseResultsOnline, DontAffectOtherClients) {
    Crowd crowd({.NoBots = true, .TicketTimeout = 300'000});
    OnlinePlayer& ann = crowd.Add("Ann", "battle_royale_single", 1, 7);
    ASSERT_TRUE(crowd.All("SIGNED IN"));
    ASSERT_TRUE(crowd.Search(1)) << crowd.LastWords();
    RawClient cheater(crowd.Server);
    cheater.Search(7);
    crowd.Server.Admin(R"({"Act": "fill"})");
    ASSERT_TRUE(cheater.JoinMatch());
    ASSERT_TRUE(crowd.Until([&] { return " " + cheater.Room.RoomId + " " == ann.Printed("JOINED"); }));
    int reported = 0;
    auto live = [&](const std::function<bool()>& test, int seconds = 600) {
        return crowd.Until(
            [&] {
                cheater.Serve();
                cheater.SendTick({TickInputFlags::Repeatable, {}, {}});
                if (cheater.Tick / 30 > reported)
                    cheater.SendSession(ChecksumMessage{30 * (reported = cheater.Tick / 30), 666});
                return test();
            },
            seconds);
    };
    ASSERT_TRUE(live([&] { return ann.Count("SUM") >= 15; })) << crowd.LastWords();
    EXPECT_TRUE(live([&] { return !cheater.Mismatches.empty(); })) << "the server sends its state";

    cheater.Send(wire::MatchPacketType::SyncResult, FalseResult(cheater, cheater.Tick - 30));
    cheater.Send(wire::MatchPacketType::LeaveRoom, wire::Match::LeaveRoomReqPacket());
    EXPECT_FALSE(live([&] { return !cheater.Rewards.empty(); }, 5)) << "the hero still fights";
    crowd.Server.Admin(R"({"Act": "end"})");
    cheater.Send(wire::MatchPacketType::LeaveRoom, wire::Match::LeaveRoomReqPacket());
    EXPECT_TRUE(live([&] { return ann.HasEnded() && !cheater.Rewards.empty(); })) << crowd.LastWords();
    EXPECT_EQ(cheater.Rewards.at(0).Stars + cheater.Rewards.at(0).Gold, 0);
    EXPECT_EQ(ann.Printed("END"), " errors 0 ") << "the honest client's state wasn't replaced";
    EXPECT_EQ(ann.Count("SETTLED"), 1);
}

} // namespace
} // namespace tests
