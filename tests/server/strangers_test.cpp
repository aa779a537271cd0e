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
#include "tests/server/crowd.h"
#include "tests/server/rascal.h"
#include "tests/server/stranger.h"
#include "wire/lobby_packets.h"
#include "wire/service_records.h"

// What one altered game, or somebody without any, tries against the whole server: nobody else notices.
namespace tests {
namespace {

using namespace lockstep;
using namespace wire;

class Strangers : public testing::Test {
  protected:
    // On a busy machine the others come late: no battle is made or begins before the test says so, or all are there.
    explicit Strangers(int history = server::ServerOptions().History)
        : Server({.BotsFrom = 300'000, .FillAfter = 600'000, .StartAfter = 600'000, .History = history}) {
        Server.Start();
    }
    static bool HasWholeSnapshot(const Stranger& who) {
        return !who.Pieces.empty() &&
               who.Pieces.back().Offset + int(who.Pieces.back().Data.size()) == who.Pieces.back().Total;
    }
    int HistoryBegins() { // the tick, of the one battle
        const std::string state = Server.State();
        const size_t at = state.find("\"Begins\": ");
        return at == state.npos ? 1 : std::atoi(&state[at + 10]);
    }
    server::GameServer Server;
};

TEST_F(Strangers, JoinDataWithATailEndNoBattle) {
    Stranger honest(Server), evil(Server), elsewhere(Server);
    ASSERT_TRUE(Stranger::Enter({&honest, &evil}) && Stranger::Enter({&elsewhere}));
    auto join = [&](size_t tail) {
        auto data = sim::RuntimePlayer::ToByteArray({evil.Id, 0, 1, 22});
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

TEST_F(Strangers, WhoIsAnsweredLateHoldsUpNobody) {
    const Stranger slow(Server), quick(Server);
    Server.Admin(R"({"On": "/fcm/clear", "Do": "delay", "Ms": 3000})");
    auto late = std::async(std::launch::async, [&] { return slow.Post("/fcm/clear", ""); });
    while (Server.State().find("/fcm/clear") != std::string::npos) std::this_thread::yield();
    EXPECT_NE(quick.Post("/fcm/clear", ""), "");
    EXPECT_EQ(late.wait_for(std::chrono::seconds(0)), std::future_status::timeout);
    EXPECT_NE(late.get().find("true"), std::string::npos);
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
    EXPECT_TRUE(live([&] { return HasWholeSnapshot(honest) && HasWholeSnapshot(evil); }, 5000))
        << "both get the server's";
}

// He is first, with some kills, and all is over.
wire::BattleResult Lie(const Stranger& liar, int tick) {
    wire::BattleResult lie{true, liar.Room.RoomId, tick, {}};
    for (const wire::MatchPlayerPacket& player : liar.Room.Players) {
        wire::BattlePlayerResult& told = lie.Players.emplace_back();
        told.Id = told.TeamId = player.Id;
        told.SelfRank = told.TeamRank = player.Id == liar.Id ? 1 : 20;
        told.KillNum = player.Id == liar.Id ? 15 : 0;
    }
    return lie;
}

// Who fights alone is paid at once by what he says, as nobody else was there. A lie is taken back, whatever he says of
// his game's state.
TEST_F(Strangers, ALoneLiarKeepsNothing) {
    enum class Way { Fights, FightsElsewhere, OnlyComes };
    for (const Way way : {Way::Fights, Way::FightsElsewhere, Way::OnlyComes}) {
        SCOPED_TRACE(int(way));
        const bool fights = way != Way::OnlyComes;
        Stranger evil(Server);
        if (fights) {
            int told = 0;
            ASSERT_TRUE(Stranger::Enter({&evil}));
            ASSERT_TRUE(evil.Until([&] {
                evil.SayTick({TickInputFlags::Repeatable, {}, {}});
                if (way == Way::FightsElsewhere && evil.Tick / 30 > told)
                    evil.Say(ChecksumMessage{30 * (told = evil.Tick / 30), 666});
                return evil.Tick > 200;
            }));
        } else { // he only comes, and begins no battle
            evil.Search(4999);
            Server.Admin(R"({"Act": "fill"})");
            ASSERT_TRUE(evil.Until([&] { return evil.IsFound(); }));
            ASSERT_TRUE(evil.Connect(Stranger::Matches));
            evil.Send(MatchPacketType::JoinRoom, Match::JoinRoomReqPacket());
            ASSERT_TRUE(evil.Until([&] { return evil.Room.Seed != 0; }));
            Server.Admin(R"({"Act": "start"})");
            ASSERT_TRUE(evil.Until([&] { return evil.Room.State == MatchRoomState::Playing; }));
        }
        evil.Send(MatchPacketType::SyncResult, Lie(evil, fights ? evil.Tick - 30 : 1));
        evil.Send(MatchPacketType::LeaveRoom, Match::LeaveRoomReqPacket());
        ASSERT_TRUE(evil.Until([&] { return !evil.Rewards.empty(); }));
        const std::string untrue = "\"Untrue\": " + std::to_string(std::min(int(way) + 1, 2));
        EXPECT_TRUE(evil.Until([&] { return Server.State().find(untrue) != std::string::npos; }));
    }
}

// Nor do those who all say the same of a battle of their own: they know each other.
TEST_F(Strangers, LiarsWhoAgreeKeepNothing) {
    Stranger ann(Server), ben(Server), eve(Server);
    const std::vector<Stranger*> all{&ann, &ben, &eve};
    ASSERT_TRUE(Stranger::Enter(all));
    auto live = [&](const std::function<bool()>& test) {
        return ann.Until([&] {
            for (Stranger* each : all) each->Serve(), each->SayTick({TickInputFlags::Repeatable, {}, {}});
            return test();
        });
    };
    ASSERT_TRUE(live([&] { return ann.Tick > 200; }));
    const wire::BattleResult lie = Lie(ann, ann.Tick - 30);
    for (Stranger* each : all) each->Send(MatchPacketType::SyncResult, lie);
    for (Stranger* each : all) each->Send(MatchPacketType::LeaveRoom, Match::LeaveRoomReqPacket());
    EXPECT_TRUE(live([&] { return std::ranges::none_of(all, [](Stranger* each) { return each->Rewards.empty(); }); }));
    EXPECT_TRUE(live([&] { return Server.State().find("\"Untrue\": 3") != std::string::npos; }));
}

// With a referee of the test's own, a script.
class StrangersAndAStrangeReferee : public testing::Test {
  protected:
    StrangersAndAStrangeReferee() { std::filesystem::create_directory(Folder); }
    ~StrangersAndAStrangeReferee() override { std::filesystem::remove_all(Folder); }
    // He is paid for it at first: nobody waits.
    void Lies(const std::string& whenFree) {
        std::ofstream(Folder + "/referee") << "#!/bin/sh\nwhile [ ! -e " << Folder << "/free ]; do sleep 0.1; done\n"
                                           << whenFree << "\n";
        std::filesystem::permissions(Folder + "/referee", std::filesystem::perms::owner_all);
        Server = std::make_unique<server::GameServer>(
            server::ServerOptions{.Referee = Folder + "/referee", .BotsFrom = 0, .FillAfter = 300, .StartAfter = 2500});
        Server->Start();
        Evil = std::make_unique<Stranger>(*Server);
        ASSERT_TRUE(Stranger::Enter({Evil.get()}));
        ASSERT_TRUE(Evil->Until(
            [&] {
                Evil->SayTick({TickInputFlags::Repeatable, {}, {}});
                return Evil->Tick > 330;
            },
            20'000));
        Evil->Send(MatchPacketType::SyncResult, Lie(*Evil, 1));
        Evil->Send(MatchPacketType::LeaveRoom, Match::LeaveRoomReqPacket());
        ASSERT_TRUE(Evil->Until([&] { return !Evil->Rewards.empty(); }, 20'000));
        EXPECT_GT(Evil->Rewards[0].Score, 0);
    }
    bool Counts(const std::string& what) {
        return Evil->Until([&] { return Server->State().find(what) != std::string::npos; }, 60'000);
    }

    const std::string Folder = testing::TempDir() + "strange_referee" + std::to_string(getpid());
    std::unique_ptr<server::GameServer> Server;
    std::unique_ptr<Stranger> Evil;
};

// The referee may be busy for long, and the liar tell of a tick that proves nothing: he is paid, and yet looked into.
TEST_F(StrangersAndAStrangeReferee, ALieIsTakenBackLater) {
    const auto own = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    Lies("exec " + (own.parent_path() / "referee").string());
    const std::string found = Evil->Post("/v1/client/chest/open", R"({"chestId": 602202})");
    EXPECT_NE(found.find("\"items\":[{"), std::string::npos) << found;
    std::ofstream(Folder + "/free") << "now";
    EXPECT_TRUE(Counts("\"Untrue\": 1"));
    const std::string left = Evil->Post("/v1/client/lobby/profile", "{}");
    EXPECT_NE(left.find("\"gold\":0,\"chests\":[],"), std::string::npos) << left;
}

// By an update's rules even an honest battle would have gone otherwise.
TEST_F(StrangersAndAStrangeReferee, AnUpdateTakesNothingBack) {
    const auto own = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    Lies("exec " + (own.parent_path() / "referee").string());
    std::ofstream(Folder + "/referee", std::ios::app) << "# newer";
    std::ofstream(Folder + "/free") << "now";
    EXPECT_TRUE(Counts("\"Unknown\": 1"));
}

// Nobody is paid less, or waits, because the referee has no time or can't look at a battle.
TEST_F(StrangersAndAStrangeReferee, WhatNobodyHasLookedIntoStaysHis) {
    Lies("kill -9 $$");
    auto ask = [&](const char* path, const char* body) { return Evil->Post(std::string("/v1/client/") + path, body); };
    const std::string before = ask("store/buy", R"({"kind": "Chest", "id": 1})"); // free
    std::ofstream(Folder + "/free") << "now";
    Evil->Until([] { return false; }, 1000);
    auto gold = [](const std::string& profile) { return std::stoi(profile.substr(profile.find("\"gold\":") + 7)); };
    EXPECT_GT(gold(before), 0);
    EXPECT_EQ(gold(ask("lobby/profile", "{}")), gold(before));
}

// Who is in a battle has what his game has told so far.
TEST(StrangersOfAServer, ThatIsToldToEndArePaid) {
    const std::string folder = testing::TempDir() + "ends" + std::to_string(getpid());
    std::filesystem::create_directory(folder);
    const server::ServerOptions options{.Accounts = folder + "/accounts.db", .BotsFrom = 0, .FillAfter = 300};
    {
        server::GameServer server(options);
        server.Start();
        Stranger ann(server);
        ASSERT_TRUE(Stranger::Enter({&ann}));
        ASSERT_TRUE(ann.Until([&] { return ann.Tick > 60; }));
        wire::BattleResult result = Lie(ann, 50);
        result.IsEnd = false;
        ann.Send(MatchPacketType::SyncResult, result);
        ann.Until([] { return false; }, 500);
        EXPECT_NE(server.State().find("\"gold\": 0,"), std::string::npos);
    }
    server::GameServer server(options);
    server.Start();
    EXPECT_EQ(server.State().find("\"gold\": 0,"), std::string::npos);
    std::filesystem::remove_all(folder);
}

// The server has forgotten the battle's first ticks: it still knows who is wrong, and what a latecomer needs.
class StrangersInLongBattles : public Strangers {
  protected:
    StrangersInLongBattles() : Strangers(1) {}
};
TEST_F(StrangersInLongBattles, AStateTakesThePlaceOfOldTicks) {
    Stranger ann(Server), bob(Server);
    ASSERT_TRUE(Stranger::Enter({&ann, &bob}));
    auto live = [&](const std::function<bool()>& test, int milliseconds) {
        return ann.Until(
            [&] {
                bob.Serve();
                for (Stranger* each : {&ann, &bob}) each->SayTick({TickInputFlags::Repeatable, {}, {}});
                return test();
            },
            milliseconds);
    };
    ASSERT_TRUE(live([&] { return HistoryBegins() > 1; }, 120'000));
    const int tick = ann.Tick / 30 * 30;
    ann.Say(ChecksumMessage{tick, 1});
    bob.Say(ChecksumMessage{tick, 2});
    ASSERT_TRUE(live([&] { return HasWholeSnapshot(ann) && HasWholeSnapshot(bob); }, 120'000));

    live([] { return false; }, 3000); // nobody gets two at once
    bob.Join();                       // his program has begun anew, and ann gives nothing
    bob.Pieces.clear();
    EXPECT_TRUE(live([&] { return HasWholeSnapshot(bob); }, 120'000));
}

// His program has begun anew, and nobody was left who could have given him his battle's state.
TEST_F(Strangers, WhoComesBackToAnEmptyBattleNeedsNoOldTicks) {
    Stranger ann(Server);
    ASSERT_TRUE(Stranger::Enter({&ann}));
    ASSERT_TRUE(ann.Until(
        [&] {
            ann.SayTick({TickInputFlags::Repeatable, {}, {}});
            return ann.Tick > 360;
        },
        30'000));
    Server.Admin(R"({"Act": "cut", "User": )" + std::to_string(ann.Id) + "}");
    ASSERT_TRUE(ann.Until([&] { return HistoryBegins() > 1; }, 30'000));
    ASSERT_TRUE(ann.Connect(Stranger::Matches));
    ann.Send(MatchPacketType::JoinRoom, Match::JoinRoomReqPacket());
    ann.Join();
    ann.LacksAll = true;
    EXPECT_TRUE(ann.Until([&] {
        ann.SayTick({TickInputFlags::Repeatable, {}, {}});
        return HasWholeSnapshot(ann);
    }));
}

int Dial(int port, const char* from = "127.0.0.1") {
    sockaddr_in own{}, to{};
    own.sin_family = AF_INET, inet_pton(AF_INET, from, &own.sin_addr);
    to.sin_family = AF_INET, to.sin_port = htons(uint16_t(port)), to.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    const int caller = socket(AF_INET, SOCK_STREAM, 0);
    EXPECT_EQ(bind(caller, reinterpret_cast<sockaddr*>(&own), sizeof own), 0);
    EXPECT_EQ(connect(caller, reinterpret_cast<sockaddr*>(&to), sizeof to), 0);
    return caller;
}

// They take all connections, and all of them wait for answers. The server is a process of its own, which may have few.
TEST(StrangersWhoWait, LeaveAConnectionToOthers) {
    int told[2];
    ASSERT_EQ(pipe(told), 0);
    const pid_t server = fork();
    if (server == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL); // it ends with this one
        const rlimit few{400, 400};
        setrlimit(RLIMIT_NOFILE, &few);
        auto quick = [](server::HttpRequest& request) {
            return request.Path == "/quick" ? std::optional(server::HttpAnswer()) : std::nullopt;
        };
        auto never = [](const server::HttpRequest&) { return pause(), server::HttpAnswer(); };
        server::HttpListener door(1, quick, never, [](const server::HttpRequest&, size_t) {});
        const int port = door.Bind("127.0.0.1", 0) ? door.Port() : 0;
        door.Start();
        if (write(told[1], &port, sizeof port) == sizeof port) pause();
        _exit(0);
    }
    int port = 0;
    EXPECT_EQ(read(told[0], &port, sizeof port), ssize_t(sizeof port));
    auto ask = [&](const std::string& path, const char* from) {
        const std::string text = "GET " + path + " HTTP/1.1\r\nHost: here\r\n\r\n";
        const int caller = Dial(port, from);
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
    for (int each : told) close(each);
}

// Many requests come from one address, and each takes long.
TEST(StrangersAtOneAddress, HoldUpOnlyThemselves) {
    server::GameServer server({.IsBehindProxy = true, .IsFreeHere = false});
    server.Start();
    server.Admin(R"([{"On": "/analytics", "Do": "delay", "Ms": 500, "Times": 0},
                     {"On": "/auth/password", "Do": "delay", "Ms": 500, "Times": 0}])");
    auto ask = [&](const char* from, const std::string& what) {
        const int caller = Dial(server.Port());
        const std::string text =
            what + " HTTP/1.1\r\nHost: here\r\nX-Forwarded-For: " + from + "\r\nContent-Length: 2\r\n\r\n{}";
        EXPECT_EQ(send(caller, text.data(), text.size(), MSG_NOSIGNAL), ssize_t(text.size()));
        return caller;
    };
    std::vector<int> callers;
    auto comesFirst = [&](const char* from, const char* longOnes) { // who is new
        for (int i = 0; i < 500; ++i) callers.push_back(ask("2.2.2.2", longOnes));
        const int last = callers.back();
        callers.push_back(ask(from, "POST /auth/anonymous"));
        pollfd answers[] = {{callers.back(), POLLIN, 0}, {last, POLLIN, 0}};
        return poll(answers, 2, 20'000) >= 1 && answers[0].revents && !answers[1].revents;
    };
    EXPECT_TRUE(comesFirst("2.2.2.2", "POST /auth/password")) << "passwords have a line of their own";
    EXPECT_TRUE(comesFirst("1.1.1.1", "POST /analytics"));
    for (int caller : callers) close(caller);
}

// Reading takes time, also what comes from nobody who is known.
TEST_F(Strangers, SayNoMoreThanAGameDoes) {
    std::string values = "[1";
    while (values.size() < 5000) values += ",1";
    httplib::Client http("127.0.0.1", Server.Port());
    auto say = [&](const char* path, const std::string& body) {
        const auto answer = http.Post(path, body, "application/json");
        return answer ? answer->status : 0;
    };
    EXPECT_EQ(say("/analytics", "\"" + std::string(5000, 'a') + "\""), 200);
    EXPECT_NE(say("/analytics", "\"" + std::string(9000, 'a') + "\""), 200);
    EXPECT_EQ(say("/analytics", values + "]"), 400);
    EXPECT_EQ(say("/report", "\"how a game has crashed\""), 200);
    EXPECT_NE(Server.State().find("how a game has crashed"), std::string::npos);
}

TEST_F(Strangers, ManyWithLittleToSayFloodNobody) {
    Stranger honest(Server);
    ASSERT_TRUE(honest.Connect(Stranger::Teams));
    std::vector<std::unique_ptr<Stranger>> others;
    for (int i = 0; i < 30; ++i) {
        others.push_back(std::make_unique<Stranger>(Server));
        ASSERT_TRUE(others.back()->Connect(Stranger::Teams));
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

// What ten say to all others goes out once for each of these.
TEST_F(Strangers, TheWorldsChatFitsTheWires) {
    std::vector<std::unique_ptr<Stranger>> all;
    for (int i = 0; i < 150; ++i) {
        all.push_back(std::make_unique<Stranger>(Server));
        ASSERT_TRUE(all.back()->Connect(Stranger::Teams));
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
    EXPECT_LT(received, 5'000'000u) << "all would be nine million bytes";
}

// Whoever has many guests takes half of the places.
TEST(StrangersInASmallServer, LeavePlacesToOthers) {
    server::GameServer server({.People = 102});
    server.Start();
    std::vector<std::unique_ptr<Stranger>> crowd;
    auto comes = [&](const char* from) {
        return crowd.emplace_back(std::make_unique<Stranger>(server, from))->Connect(Stranger::Matches);
    };
    for (int i = 0; i < 100; ++i) ASSERT_TRUE(comes("127.0.0.2")) << i;
    EXPECT_FALSE(comes("127.0.0.2"));
    EXPECT_TRUE(comes("127.0.0.3"));
}

// What he was last told of that kind.
template <class P>
P Last(const Stranger& who, LobbyPacketType type, P packet) {
    for (const wire::Bytes& each : who.Told) {
        PacketReader reader(each);
        LobbyPacketType its{};
        reader.Get(its);
        if (its == type) reader.Get(packet);
    }
    return packet;
}

int32_t MakeTeam(Stranger& host, bool isOpen) {
    host.Send(LobbyPacketType::OpCreateRoom, CreateRoomReqPacket{"Friends", "battle_royale_team", 3, isOpen, 0, "", 1});
    int32_t room = 0;
    EXPECT_TRUE(host.Until(
        [&] { return (room = Last(host, LobbyPacketType::OpCreateRoom, CreateRoomRetPacket()).RoomId) != 0; }));
    return room;
}

// What one of them says is many times as long for the others.
TEST_F(Strangers, TeamsThatAlwaysChangeFillNobodysLine) {
    std::vector<std::unique_ptr<Stranger>> crowd;
    auto make = [&](const char* address) {
        int32_t room = 0;
        for (int i = 0; i < 3; ++i) {
            Stranger& who = *crowd.emplace_back(std::make_unique<Stranger>(Server, address));
            ASSERT_TRUE(who.Connect(Stranger::Teams));
            if (i == 0) room = MakeTeam(who, false);
            who.Send(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{room, "", 1});
        }
    };
    make("127.0.0.3");
    Stranger &host = *crowd[0], &friendly = *crowd[2];
    for (int i = 0; i < 20; ++i) make("127.0.0.2");
    auto change = [](Stranger& who, int32_t stars, size_t bytes) {
        const std::string data = "{\"a\":\"" + std::string(bytes, 'a') + "\"}";
        who.Send(LobbyPacketType::OpUpdateRoom, UpdateRoomReqPacket{LobbyRoomState::Waiting, false, stars, data});
    };
    for (auto& each : crowd) each->Serve(), each->Received = 0;
    int hears = 0;
    for (int turn = 1; turn <= 40; ++turn) {
        for (size_t i = 3; i < crowd.size(); i += 3) change(*crowd[i], turn, 2000);
        if (turn % 10 == 0) change(host, turn, 0);
        friendly.Until([] { return false; }, 50);
        for (auto& each : crowd) each->Serve();
        hears += turn % 10 == 9 && Last(friendly, LobbyPacketType::UpdateRoom, LobbyRoomPacket()).ReqStars == turn - 9;
    }
    size_t received = 0;
    for (auto& each : crowd) received += each->Received;
    EXPECT_EQ(hears, 4) << "who says little is heard in time";
    EXPECT_LT(received, 4'000'000u) << "all would be ten million bytes";
}

// A hundred people come, two a second, and six of ten share six addresses, as those of a phone network do.
TEST(StrangersAtOneAddress, MeetAsManyAsAnybody) {
    server::GameServer server({.StartAfter = 600'000});
    server.Start();
    std::vector<std::unique_ptr<Stranger>> people;
    for (int i = 0; i < 100; ++i) {
        const std::string from = "127.0.0." + std::to_string(i % 10 < 6 ? 2 + i % 10 : 10 + i);
        ASSERT_TRUE(people.emplace_back(std::make_unique<Stranger>(server, from))->Connect(Stranger::Teams));
    }
    const auto begun = std::chrono::steady_clock::now();
    int64_t skipped = 0; // ms
    for (size_t i = 0; i < 120; ++i) {
        if (i < 100) people[i]->Search(1);
        const std::chrono::duration<double, std::milli> passed = std::chrono::steady_clock::now() - begun;
        const int64_t left = std::max<int64_t>(0, int64_t(i + 1) * 500 - skipped - int64_t(passed.count()));
        skipped += left;
        server.Admin(R"({"Act": "skip", "Ms": )" + std::to_string(left) + "}");
        people[0]->Until([] { return false; }, 15); // the server has a turn meanwhile
        EXPECT_TRUE(i < 21 || people[i - 21]->IsFound()) << "he has waited for more than ten seconds";
    }
    int met = 0;
    const std::string state = server.State();
    const auto document = common::JsonDocument::Parse(state, "state");
    for (const auto& room : *document.Root().Find("MatchRooms")) {
        int here = 0;
        for (const auto& player : *room.Find("Room")->Find("Players")) here += !player.Find("Art")->AsBool();
        met += here * (here - 1);
    }
    EXPECT_GT(met / 100, 17) << "others, on average";
}

// One of them leaves as the search begins, and the host's game says nothing of the battle that is found.
TEST_F(Strangers, KeepNoTeamFromItsBattle) {
    Stranger host(Server), friendly(Server), evil(Server);
    const std::vector<Stranger*> team{&host, &friendly, &evil};
    for (Stranger* each : team) ASSERT_TRUE(each->Connect(Stranger::Teams));
    const int32_t room = MakeTeam(host, true);
    std::string people;
    for (Stranger* each : team) {
        each->Send(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{room, "", 1});
        each->Send(LobbyPacketType::OpUpdatePlayer, UpdatePlayerReqPacket{LobbyPlayerState::Ready, 0, 0, ""});
        people += (people.empty() ? "{\"id\":" : ",{\"id\":") + std::to_string(each->Id) + ",\"CustomData\":\"" +
                  std::string(1000, 'a') + "\"}";
        each->Until([] { return false; }, 300);
    }
    auto isNow = [](Stranger& who, LobbyRoomState state) {
        return who.Until([&] { return Last(who, LobbyPacketType::UpdateRoom, LobbyRoomPacket()).State == state; });
    };
    const UpdateRoomReqPacket search{LobbyRoomState::Matching, true, 0, ""};
    host.Send(LobbyPacketType::OpUpdateRoom, search);
    ASSERT_TRUE(isNow(evil, LobbyRoomState::Matching));
    evil.Send(LobbyPacketType::OpLeaveRoom, Lobby::LeaveRoomReqPacket());
    ASSERT_TRUE(
        host.Until([&] { return Last(host, LobbyPacketType::UpdateRoom, LobbyRoomPacket()).Players.size() == 2; }));
    auto create = [&](const std::string& version) {
        return host.Post("/match/ticket/create", R"({"QueueName":"battle_royale_team","Players":[)" + people +
                                                     R"(],"Param":{"version":)" + version + "}}");
    };
    EXPECT_NE(create("2").find("NotAllPlayerReady"), std::string::npos) << "the others have another version";
    EXPECT_NE(create("1").find("TicketId"), std::string::npos);
    Server.Admin(R"({"Act": "fill"})");
    EXPECT_TRUE(isNow(friendly, LobbyRoomState::Playing));
    host.Told.clear();
    host.Send(LobbyPacketType::OpUpdateRoom, search); // he hasn't heard of it yet
    ASSERT_TRUE(host.Until([&] {
        return Last(host, LobbyPacketType::OpUpdateRoom, UpdateRoomRetPacket{UpdateRoomRetCode::NotAllPlayerReady})
                   .Code == UpdateRoomRetCode::Success;
    }));
    EXPECT_EQ(Last(host, LobbyPacketType::UpdateRoom, LobbyRoomPacket()).State, LobbyRoomState::Playing);
    ASSERT_TRUE(friendly.Follow());
    Server.Admin(R"({"Act": "start"})");
    ASSERT_TRUE(friendly.Until([&] { return friendly.Room.State == MatchRoomState::Playing; }));
    EXPECT_TRUE(host.Follow()) << "he had no network as it began";
}

// A host whose game began anew comes back to his battle: nobody joins his team meanwhile to wait for him. Nor does who
// closed his game while they searched, and isn't in it.
TEST_F(Strangers, ATeamPlaysWhoseHostIsBackInHisBattle) {
    Stranger host(Server), late(Server);
    ASSERT_TRUE(host.Connect(Stranger::Teams) && late.Connect(Stranger::Teams));
    const int32_t team = MakeTeam(host, true);
    auto room = [&] { return Last(host, LobbyPacketType::UpdateRoom, LobbyRoomPacket()); };
    for (Stranger* each : {&host, &late}) { // whoever comes first is the host
        const size_t others = room().Players.size();
        each->Send(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{team, "", 1});
        ASSERT_TRUE(host.Until([&] { return late.Serve(), room().Players.size() > others; }));
    }
    host.Search(4991);
    Server.Admin(R"({"Act": "fill"})");
    ASSERT_TRUE(host.Until([&] { return host.IsFound(); }));
    host.Send(LobbyPacketType::OpUpdateRoom, UpdateRoomReqPacket{LobbyRoomState::Playing, true, 0, ""});
    host.Send(LobbyPacketType::OpUpdatePlayer, UpdatePlayerReqPacket{LobbyPlayerState::Playing, 0, 0, ""});
    EXPECT_TRUE(host.Until(
        [&] { return room().State == LobbyRoomState::Playing && room().Players[0].State == LobbyPlayerState::Playing; },
        3000));
}

// Nobody finds a team of friends by trying numbers, or comes back after he was sent away.
TEST_F(Strangers, EnterNoPrivateTeam) {
    Stranger host(Server), evil(Server, "127.0.0.5");
    ASSERT_TRUE(host.Connect(Stranger::Teams) && evil.Connect(Stranger::Teams));
    const int32_t room = MakeTeam(host, false);
    auto enter = [&](Stranger& who, int32_t code = 0) {
        who.Told.clear();
        who.Send(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{code ? code : room, "", 1});
        EXPECT_TRUE(who.Until(
            [&] { return !who.Told.empty() && who.Told.back().at(0) == std::byte(LobbyPacketType::OpJoinRoom); }));
        return Last(who, LobbyPacketType::OpJoinRoom, Lobby::JoinRoomRetPacket()).Code;
    };
    ASSERT_EQ(enter(host), Lobby::JoinRoomRetCode::Success);
    const std::string id = std::to_string(room);
    EXPECT_EQ(evil.Post("/recruit/list/refresh", "[\"" + id + "\"]").find(id), std::string::npos);
    EXPECT_EQ(enter(evil), Lobby::JoinRoomRetCode::Success) << "he has the code";
    host.Send(LobbyPacketType::OpKickOut, KickOutReqPacket{evil.Id});
    host.Until([] { return false; }, 300);
    EXPECT_EQ(enter(evil), Lobby::JoinRoomRetCode::RoomNotFound);
    EXPECT_NE(evil.Post("/room/get", "{\"RoomId\":" + id + "}").find("Join room failed"), std::string::npos);
    auto invite = [&](const Stranger& whom) {
        const std::string words = common::ToJson(ChatContent::Create(ChatContentType::Invite, id));
        host.Send(LobbyPacketType::OpChat, ChatReqPacket{ChatMsgChannel::Private, whom.Id, words});
        host.Until([] { return false; }, 300);
    };
    invite(evil);
    EXPECT_EQ(enter(evil), Lobby::JoinRoomRetCode::Success) << "he is forgiven";

    // The host comes from another network now. Nobody has taken his team meanwhile.
    ASSERT_TRUE(host.Connect(Stranger::Teams));
    evil.Told.clear();
    evil.Send(LobbyPacketType::OpKickOut, KickOutReqPacket{host.Id});
    ASSERT_TRUE(evil.Until([&] {
        return Last(evil, LobbyPacketType::OpKickOut, KickOutRetPacket()).Code == KickOutRetCode::NotEnoughPermission;
    }));
    EXPECT_EQ(enter(host), Lobby::JoinRoomRetCode::Success);
    EXPECT_TRUE(
        evil.Until([&] { return Last(evil, LobbyPacketType::UpdateRoom, LobbyRoomPacket()).HostId == host.Id; }));

    Stranger guesser(Server, "127.0.0.6");
    ASSERT_TRUE(guesser.Connect(Stranger::Teams));
    for (int i = 1; i <= 22; ++i) EXPECT_EQ(enter(guesser, i), Lobby::JoinRoomRetCode::RoomNotFound);
    EXPECT_EQ(enter(guesser), Lobby::JoinRoomRetCode::RoomNotFound) << "he has guessed too often";
}

TEST_F(Strangers, InviteNobodyWhoDoesntWantIt) {
    Stranger honest(Server), evil(Server);
    ASSERT_TRUE(honest.Connect(Stranger::Teams) && evil.Connect(Stranger::Teams));
    auto invite = [&](const std::string& words) {
        evil.Until([] { return false; }, 600); // who says more is refused for that
        honest.Told.clear();
        evil.Send(LobbyPacketType::OpChat, ChatReqPacket{ChatMsgChannel::Private, honest.Id, words});
        honest.Until([&] { return !honest.Told.empty(); }, 300);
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

TEST_F(Strangers, ASquadIsItsLeaders) {
    Stranger ann(Server), eve(Server);
    Server.Admin(R"({"Act": "give", "Items": [1, 5000], "User": )" + std::to_string(ann.Id) + "}");
    ann.Post("/v1/client/squad/found", R"({"name": "Gulls ", "icon": 1})");
    auto act = [](const Stranger& who, const char* what, const std::string& with) {
        return who.Post(std::string("/v1/client/squad/") + what, with).find(R"("success":true)") != std::string::npos;
    };
    const std::string gulls = R"({"id": 1})", her = R"({"userId": )" + std::to_string(eve.Id) + "}";
    EXPECT_TRUE(act(eve, "join", gulls)) << "before her first battle";
    EXPECT_FALSE(act(eve, "remove", her));
    EXPECT_TRUE(act(ann, "remove", her) && act(ann, "remove", her)) << "she may have gone by herself meanwhile";
    EXPECT_FALSE(act(eve, "join", gulls)) << "who is sent away stays out";
}

// Others' games look up what he chooses.
TEST_F(Strangers, LooksAreThoseThatTheGameOffers) {
    const Stranger eve(Server);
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

TEST_F(Strangers, NothingOpensOnceHeHasSignedOut) {
    Stranger ann(Server);
    ASSERT_TRUE(ann.Connect(Stranger::Teams));
    const std::string path = "/v1/client/account/privacy", refused = "You are not signed in.";
    ASSERT_EQ(ann.Post(path, "{}").find(refused), std::string::npos);
    ann.Post("/auth/sign-out", R"({"sessionToken":")" + ann.Session + "\"}");
    EXPECT_NE(ann.Post(path, "{}").find(refused), std::string::npos);
    EXPECT_TRUE(ann.Until([&] { return ann.Peer == 0; })) << "his connection ends, too";
    EXPECT_FALSE(ann.Connect(Stranger::Matches));
}

TEST_F(Strangers, WhateverIsRepeatedCountsOnce) {
    Stranger host(Server);
    ASSERT_TRUE(host.Connect(Stranger::Teams));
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

// Else two servers would answer each other for ever.
TEST_F(Strangers, AnEchoIsNoQuestion) {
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

TEST_F(Strangers, ANameBelongsToOne) {
    const Stranger ann(Server), bob(Server);
    const std::string signUp = R"({"username":"Ann","password":"my secret","isLogin":false})";
    EXPECT_NE(ann.Post("/auth/password", signUp).find("playerId"), std::string::npos);
    const std::string taken = "This name is taken.";
    EXPECT_NE(bob.Post("/auth/name", R"({"name":"Ann"})").find(taken), std::string::npos);
    EXPECT_NE(bob.Post("/v1/client/lobby/profile", R"({"userName":"Ann"})").find(taken), std::string::npos);
    EXPECT_EQ(bob.Post("/auth/name", R"({"name":"Bob"})").find(taken), std::string::npos);
    EXPECT_EQ(bob.Post("/auth/name", R"({"name":"Bob"})").find(taken), std::string::npos) << "it is his";
    EXPECT_NE(ann.Post("/auth/password", R"({"username":"Bob","password":"my secret","isLogin":false})").find(taken),
              std::string::npos);
}

// In one battle after another three rascals play beside an honest player, who doesn't notice; nor does another battle.
// STRANGERS=SECONDS goes on longer.
class StrangersSendAnything : public Strangers {
  protected:
    void Battle(double seconds, uint32_t seed);
    void LookAtHonest(const Stranger& who, int tick, double time);
};

void StrangersSendAnything::Battle(double seconds, uint32_t seed) {
    Stranger honest(Server), elsewhere(Server);
    std::vector<std::unique_ptr<Rascal>> rascals;
    std::vector<Stranger*> together{&honest};
    for (uint32_t i = 0; i < 3; ++i)
        together.push_back(&rascals.emplace_back(std::make_unique<Rascal>(Server, 3 * seed + i))->InBattle);
    ASSERT_TRUE(Stranger::Enter(together) && Stranger::Enter({&elsewhere}));
    std::atomic<bool> ends = false;
    std::vector<std::thread> threads;
    for (auto& rascal : rascals)
        threads.emplace_back([&ends, &rascal] {
            for (; !ends; std::this_thread::sleep_for(std::chrono::milliseconds(10))) rascal->Act();
            rascal->InBattle.Post("/v1/client/account/fall", "{}"); // in the middle of his battle
        });
    using Clock = std::chrono::steady_clock;
    const auto begun = Clock::now();
    auto passed = [&] { return std::chrono::duration<double>(Clock::now() - begun).count(); };
    const int ticks[] = {honest.Tick, elsewhere.Tick};
    honest.Received = elsewhere.Received = 0;
    int asked = 0;
    while (passed() < seconds) {
        for (Stranger* each : {&honest, &elsewhere}) {
            each->Serve();
            each->SayTick({TickInputFlags::Repeatable, sim::Input().ToByteArray(), {}});
        }
        if (passed() > asked) {
            ++asked;
            Server.Admin(R"({"Act": "fill"})"); // where the rascals search, too
            EXPECT_NE(honest.Post("/match/room/check", "{}").find("ServerPort"), std::string::npos);
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    const double time = passed();
    ends = true;
    for (std::thread& thread : threads) thread.join();
    LookAtHonest(honest, ticks[0], time);
    LookAtHonest(elsewhere, ticks[1], time);
}

void StrangersSendAnything::LookAtHonest(const Stranger& who, int tick, double time) {
    EXPECT_EQ(who.Connections, 0);
    EXPECT_GT(who.Tick - tick, int(time * 30 * 0.9)) << "the battle goes on in time";
    EXPECT_LT(double(who.Received) / time, 30'000.) << "bytes a second";
    EXPECT_LT(double(who.Wanted.size()), 12 + time / 5) << "snapshots that he has to send";
    EXPECT_EQ(who.Room.State, MatchRoomState::Playing);
    EXPECT_TRUE(who.Rewards.empty() && who.Mismatches.empty());
    EXPECT_EQ(who.SpokenFor, 0) << "nobody else does anything in his name";
}

TEST_F(StrangersSendAnything, NobodyNotices) {
    common::SimLog::Init({}, {}, {}, {});
    const char* wanted = std::getenv("STRANGERS");
    constexpr double Longest = 100;
    uint32_t seed = 1;
    for (double left = wanted ? std::atof(wanted) : 8; left > 0 && !HasFailure(); left -= Longest) {
        SCOPED_TRACE("battle " + std::to_string(seed));
        Battle(std::min(left, Longest), seed++);
    }
    common::SimLog::Reset();
}

// What rascals send reaches the others' games only as the deeds of their own heroes: nobody's game stumbles over it.
TEST(StrangersAndPlayers, RascalsSpoilNoGame) {
    const char* wanted = std::getenv("STRANGERS");
    Crowd crowd({.NoBots = true, .TicketTimeout = 300'000});
    for (const char* name : {"Ann", "Ben"}) crowd.Add(name, "battle_royale_single", 1, 7);
    ASSERT_TRUE(crowd.All("SIGNED IN", 60));
    ASSERT_TRUE(crowd.Search(2)) << crowd.LastWords();
    std::vector<std::unique_ptr<Rascal>> rascals;
    for (uint32_t seed = 1; seed <= 3; ++seed) {
        rascals.push_back(std::make_unique<Rascal>(crowd.Server, seed));
        rascals.back()->InBattle.Search(7);
    }
    crowd.Server.Admin(R"({"Act": "fill"})");
    for (auto& each : rascals) ASSERT_TRUE(each->InBattle.Follow());
    ASSERT_TRUE(crowd.All("JOINED", 60)) << crowd.LastWords();
    ASSERT_EQ(" " + rascals[0]->InBattle.Room.RoomId + " ", crowd.Players[1]->Said("JOINED"));
    std::atomic<bool> ends = false;
    std::vector<std::thread> threads;
    for (auto& rascal : rascals)
        threads.emplace_back([&ends, &rascal] {
            for (; !ends; std::this_thread::sleep_for(std::chrono::milliseconds(10))) rascal->Act();
        });
    crowd.Until([] { return false; }, wanted ? std::atoi(wanted) : 25);
    ends = true;
    for (std::thread& thread : threads) thread.join();
    crowd.Server.Admin(R"({"Act": "end"})");
    EXPECT_TRUE(crowd.All("END", 60)) << crowd.LastWords();
    for (auto& player : crowd.Players) {
        EXPECT_EQ(player->Said("END"), " errors 0 ") << crowd.LastWords();
        EXPECT_EQ(player->Count("LOST"), 0);
        EXPECT_GT(player->Count("SUM"), 10);
    }
    EXPECT_EQ(crowd.Compare().Different, 0);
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

    evil.Send(wire::MatchPacketType::SyncResult, Lie(evil, evil.Tick - 30));
    evil.Send(wire::MatchPacketType::LeaveRoom, wire::Match::LeaveRoomReqPacket());
    ASSERT_TRUE(live([&] { return !evil.Rewards.empty(); }, 20)) << crowd.LastWords();
    EXPECT_TRUE(live([&] { return crowd.Server.State().find("\"Untrue\": 1") != std::string::npos; }, 30));

    const int sums = ann.Count("SUM");
    EXPECT_TRUE(crowd.Until([&] { return ann.Count("SUM") > sums + 3; }, 20)) << "her battle goes on";
    crowd.Server.Admin(R"({"Act": "end"})");
    EXPECT_TRUE(crowd.Until([&] { return ann.HasEnded(); }, 60)) << crowd.LastWords();
    EXPECT_EQ(ann.Said("END"), " errors 0 ") << "nobody has replaced her state";
    EXPECT_EQ(ann.Count("SETTLED"), 1);
}

} // namespace
} // namespace tests
