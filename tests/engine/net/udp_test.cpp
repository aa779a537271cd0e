#include "engine/net/udp.h"

#include <arpa/inet.h>
#include <enet/enet.h>
#include <gtest/gtest.h>
#include <sys/time.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstring>
#include <functional>
#include <thread>

#include "common/errors.h"

using namespace engine;
using Kind = UdpEvent::Kind;

// The time of day, which a test may correct for all libraries.
static std::atomic<int> g_corrected = 0; // seconds
int gettimeofday(timeval* time, void*) noexcept {
    timespec now{};
    clock_gettime(CLOCK_REALTIME, &now);
    *time = {now.tv_sec + g_corrected, now.tv_nsec / 1000};
    return 0;
}

namespace {

Bytes ToBytes(std::string_view text) {
    auto from = reinterpret_cast<const std::byte*>(text.data());
    return {from, from + text.size()};
}

// What happened at one endpoint, one letter an event: K(ey) C(onnected) D(isconnected) E(rror) R(eceived).
struct Log {
    UdpEndpoint& Endpoint;
    std::string Letters = {};
    std::vector<UdpEvent> Events = {};

    void Poll() {
        Endpoint.Serve();
        UdpEvent event;
        while (Endpoint.Poll(event)) {
            if (event.What == Kind::Latency) continue;
            Letters += "KCDER"[int(event.What)];
            Events.push_back(event);
        }
    }
    const UdpEvent& Last() const { return Events.back(); }
};
bool Await(const std::function<bool()>& test, int milliseconds = 30'000) { // a busy machine loses calls
    for (int i = 0; i < milliseconds; ++i) {
        if (test()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return false;
}

// With a server's port that has a thread of its own, and with one that is served.
struct Udp : testing::TestWithParam<bool> {
    UdpEndpoint ServerPort{{.Address = "127.0.0.1", .Listens = true, .HasThread = GetParam()}}, ClientPort;
    Log Server{ServerPort}, Client{ClientPort};

    bool Sees(Log& log, const std::string& letters) {
        return Await([&] {
            ServerPort.Serve();
            log.Poll();
            return log.Letters == letters;
        });
    }
    int Join(const std::string& key) {
        int peer = ClientPort.Connect("127.0.0.1", ServerPort.Port(), key);
        EXPECT_TRUE(Await([&] {
            Server.Poll();
            return !Server.Events.empty() && Server.Last().What == Kind::Key;
        }));
        return peer;
    }
};

TEST_P(Udp, CarriesMessagesOfAnySizeInOrder) {
    int out = Join("secret");
    EXPECT_EQ(Server.Last().Data, ToBytes("secret"));
    int in = Server.Last().Peer;
    ServerPort.Answer(in, UdpReason::None);
    ASSERT_TRUE(Sees(Client, "C"));
    EXPECT_EQ(Client.Last().Peer, out);

    {
        const UdpEndpoint::Batch together(ClientPort);
        for (size_t size : {1, 1000, 69'000, 3})
            ClientPort.Send(out, Bytes(size, std::byte(size)), UdpDelivery::ReliableOrdered);
    }
    ASSERT_TRUE(Sees(Server, "KRRRR"));
    for (int i = 0; size_t size : {1, 1000, 69'000, 3})
        EXPECT_EQ(Server.Events[++i].Data, Bytes(size, std::byte(size)));
    ServerPort.Send(in, ToBytes("back"), UdpDelivery::Unreliable);
    ASSERT_TRUE(Sees(Client, "CR"));
    EXPECT_EQ(Client.Last().Data, ToBytes("back"));
    EXPECT_GT(ClientPort.Traffic().BytesOut, 70'000);

    ServerPort.Send(in, ToBytes("last words"), UdpDelivery::ReliableOrdered);
    ServerPort.Disconnect(in);
    ASSERT_TRUE(Sees(Client, "CRRD"));
    EXPECT_EQ(Client.Events[2].Data, ToBytes("last words"));
    EXPECT_EQ(Client.Last().Reason, UdpReason::Left);
}

TEST_P(Udp, ARefusedKeyIsToldWithItsReason) {
    Join("wrong");
    ServerPort.Answer(Server.Last().Peer, UdpReason::WrongKey);
    ASSERT_TRUE(Sees(Client, "D"));
    EXPECT_EQ(Client.Last().Reason, UdpReason::WrongKey);
    ASSERT_TRUE(Sees(Server, "KD"));
}

TEST_P(Udp, TheOldConnectionIsReportedBeforeTheNewOne) {
    int old = Join("a");
    ServerPort.Answer(Server.Last().Peer, UdpReason::None);
    ASSERT_TRUE(Sees(Client, "C"));
    ClientPort.Send(old, Bytes(60'000), UdpDelivery::ReliableOrdered); // it takes its time to go
    ClientPort.Disconnect(old);
    int next = ClientPort.Connect("127.0.0.1", ServerPort.Port(), "b");
    int in = 0;
    ASSERT_TRUE(Await([&] {
        Server.Poll();
        for (const UdpEvent& event : Server.Events)
            if (event.Data == ToBytes("b")) in = event.Peer;
        return in != 0;
    }));
    ServerPort.Answer(in, UdpReason::None);
    ASSERT_TRUE(Sees(Client, "CDC"));
    EXPECT_EQ(Client.Events[1].Peer, old);
    EXPECT_EQ(Client.Last().Peer, next);
}

TEST_P(Udp, WhatIsGivenUpOrCutEndsOnceAtBothSides) {
    ClientPort.Disconnect(ClientPort.Connect("127.0.0.1", ServerPort.Port(), "x"));
    ASSERT_TRUE(Sees(Client, "D"));
    EXPECT_TRUE(Server.Letters.empty());

    ClientPort.Connect("no.such.host.invalid", 1, "x");
    ASSERT_TRUE(Sees(Client, "DED"));
}

TEST_P(Udp, AnEndpointThatGoesTellsTheOthers) {
    auto guest = std::make_unique<UdpEndpoint>();
    guest->Connect("127.0.0.1", ServerPort.Port(), "x");
    ASSERT_TRUE(Sees(Server, "K"));
    ServerPort.Answer(Server.Last().Peer, UdpReason::None);
    UdpEvent event;
    ASSERT_TRUE(Await([&] { return ServerPort.Serve(), guest->Poll(event) && event.What == Kind::Connected; }));
    guest.reset();
    EXPECT_TRUE(Sees(Server, "KD"));
    EXPECT_THROW(UdpEndpoint({.Address = "127.0.0.1", .Port = ServerPort.Port()}), common::InvalidOperationError);
}

TEST_P(Udp, ACorrectedClockEndsNoConnection) {
    const int out = Join("k");
    ServerPort.Answer(Server.Last().Peer, UdpReason::None);
    ASSERT_TRUE(Sees(Client, "C"));
    for (const int seconds : {-1, 20, 4000}) {
        g_corrected += seconds;
        ClientPort.Send(out, ToBytes("x"), UdpDelivery::ReliableOrdered);
        Await([&] { return Server.Poll(), Client.Poll(), false; }, 200);
    }
    g_corrected = 0;
    EXPECT_EQ(Client.Letters, "C");
    EXPECT_EQ(Server.Letters.find_first_of("DE"), std::string::npos) << Server.Letters;
}

TEST_P(Udp, ADeadServerIsNoticedInSixSeconds) {
    if (!GetParam()) return; // it is dead all the same
    Join("x");
    ServerPort.Answer(Server.Last().Peer, UdpReason::None);
    ASSERT_TRUE(Sees(Client, "C"));
    auto before = std::chrono::steady_clock::now();
    ServerPort.Cut(Server.Last().Peer);
    ASSERT_TRUE(Await([&] { return Client.Poll(), Client.Letters == "CD"; }, 9000));
    EXPECT_GT(std::chrono::steady_clock::now() - before, std::chrono::seconds(2));
}

// What the library's commands look like on the way: numbers of so many bytes, the highest first.
struct Datagram {
    Bytes Data;
    Datagram& Add(size_t size, uint32_t value) {
        for (size_t i = size; i-- > 0;) Data.push_back(std::byte(value >> 8 * i));
        return *this;
    }
};

// Somebody who wants a connection.
Bytes Knock(uint32_t number) {
    Datagram knock;
    knock.Add(4, 0x8fff0001).Add(4, 0x82ff0001).Add(4, 0xffff).Add(4, 1400).Add(4, 65536).Add(4, 2);
    return knock.Add(4, 0).Add(4, 0).Add(4, 5000).Add(4, 2).Add(4, 2).Add(4, number).Add(4, 0).Data;
}

TEST_P(Udp, WhoOnlyKnocksClosesNoPort) {
    UdpSocket stranger("127.0.0.2");       // whose own neighbours may have to call twice
    for (uint32_t i = 1; i <= 1500; ++i) { // and is never heard of again
        stranger.Send("127.0.0.1", ServerPort.Port(), Knock(i));
        if (i % 50 == 0) Server.Poll();
    }
    Join("x");
}

TEST_P(Udp, WhoCallsWithoutEndLeavesRoomForHisNeighbours) {
    if (GetParam()) return; // it has turns of its own
    UdpSocket stranger("127.0.0.2"), neighbour("127.0.0.2");
    for (uint32_t i = 1; i <= 100; ++i) stranger.Send("127.0.0.1", ServerPort.Port(), Knock(i));
    neighbour.Send("127.0.0.1", ServerPort.Port(), Knock(1));
    ServerPort.Serve();
    auto count = [](UdpSocket& socket) {
        int answers = 0;
        for (UdpSocket::Datagram answer; socket.Receive(answer);) ++answers;
        return answers;
    };
    EXPECT_EQ(count(neighbour), 1);
    const int answers = count(stranger);
    EXPECT_GT(answers, 0);
    EXPECT_LE(answers, 50) << "each costs as much as a whole battle's inputs";
}

// Any number of players may come from one address at once; but connections without a key cost something, too.
TEST(UdpCalls, WhereNobodyShowsAKeyFewerAreHeard) {
    UdpEndpoint port({.Address = "127.0.0.1", .Listens = true, .Peers = 1000, .HasThread = false});
    auto come = [&](const char* address, bool haveKeys, int milliseconds) {
        constexpr int Callers = 400, OfPort = 20;
        std::vector<ENetHost*> hosts;
        const ENetAddress from{inet_addr(address), 0}, to{htonl(INADDR_LOOPBACK), uint16_t(port.Port())};
        for (int i = 0; i < Callers; ++i) {
            if (i % OfPort == 0) hosts.push_back(enet_host_create(&from, OfPort, 2, 0, 0));
            enet_host_connect(hosts.back(), &to, 2, 0);
        }
        int heard = 0;
        Await(
            [&] {
                for (ENetHost* host : hosts)
                    for (ENetEvent event; enet_host_service(host, &event, 0) > 0;) {
                        if (event.type == ENET_EVENT_TYPE_RECEIVE) enet_packet_destroy(event.packet);
                        if (event.type != ENET_EVENT_TYPE_CONNECT) continue;
                        ++heard;
                        if (haveKeys)
                            enet_peer_send(event.peer, 0, enet_packet_create("x", 1, ENET_PACKET_FLAG_RELIABLE));
                    }
                port.Serve();
                for (UdpEvent event; port.Poll(event);)
                    if (event.What == Kind::Key) port.Answer(event.Peer, UdpReason::None);
                return heard == Callers;
            },
            milliseconds);
        for (ENetHost* host : hosts) enet_host_destroy(host);
        return heard;
    };
    EXPECT_LT(come("127.0.0.2", false, 1500), 300);
    EXPECT_EQ(come("127.0.0.3", true, 30'000), 400);
}

// What one has said at once is enough for seconds. Whoever comes after him in his place hasn't said it.
TEST(UdpShares, EndWithTheirConnection) {
    UdpEndpoint port({.Address = "127.0.0.1", .Listens = true, .MostMessages = 8, .HasThread = false});
    UdpEndpoint talker, next;
    Log server{port}, his{talker}, other{next};
    auto comes = [&](Log& who, size_t keys, int milliseconds) {
        who.Endpoint.Connect("127.0.0.1", port.Port(), "key");
        return Await(
            [&] {
                const size_t before = server.Events.size();
                server.Poll(), who.Poll();
                for (size_t i = before; i < server.Events.size(); ++i)
                    if (server.Events[i].What == Kind::Key) port.Answer(server.Events[i].Peer, UdpReason::None);
                return who.Letters == "C" && std::ranges::count(server.Letters, 'K') == int(keys);
            },
            milliseconds);
    };
    ASSERT_TRUE(comes(his, 1, 30'000));
    ASSERT_TRUE(Await([&] {
        const UdpEndpoint::Batch together(talker);
        for (int i = 0; i < 30; ++i) talker.Send(his.Last().Peer, ToBytes("x"), UdpDelivery::Unreliable);
        return server.Poll(), server.Letters.ends_with("R");
    }));
    port.Cut(server.Last().Peer);
    EXPECT_TRUE(comes(other, 2, 2000));
}

// The server says on for a while, as it doesn't know yet.
TEST_P(Udp, NothingOfALostConnectionComesIntoALaterOne) {
    for (int i = 0; i < 12; ++i) {
        const int out = ClientPort.Connect("127.0.0.1", ServerPort.Port(), "key");
        ASSERT_TRUE(Await([&] {
            Server.Poll(), Client.Poll();
            return std::ranges::count(Server.Letters, 'K') == i + 1;
        }));
        const int in =
            std::ranges::find(Server.Events.rbegin(), Server.Events.rend(), Kind::Key, &UdpEvent::What)->Peer;
        ServerPort.Answer(in, UdpReason::None);
        ASSERT_TRUE(Await([&] {
            Server.Poll(), Client.Poll();
            return std::ranges::count(Client.Letters, 'C') == i + 1;
        }));
        Await([&] { return Server.Poll(), Client.Poll(), Client.Letters.ends_with('R'); }, 300);
        ASSERT_FALSE(Client.Letters.ends_with('R')) << "after " << i << " others";
        ClientPort.Cut(out);
        Client.Poll();
        ServerPort.Send(in, ToBytes("old"), UdpDelivery::ReliableOrdered);
    }
}

TEST_P(Udp, WhoIsExpectedIsHeardBesideAnyNumberOfOthers) {
    ServerPort.Expect(inet_addr("127.0.0.3"));
    for (int i = 0; i < 510; ++i) // at once, in as many names
        UdpSocket("127.1." + std::to_string(i / 200) + "." + std::to_string(i % 200 + 1))
            .Send("127.0.0.1", ServerPort.Port(), Knock(1));
    UdpSocket friendly("127.0.0.3");
    friendly.Send("127.0.0.1", ServerPort.Port(), Knock(1));
    UdpSocket::Datagram answer;
    EXPECT_TRUE(Await([&] { return Server.Poll(), friendly.Receive(answer); }));

    ServerPort.ExpectKey("x");
    UdpSocket neighbour("127.0.0.1"); // whose own address calls without end
    for (uint32_t i = 1; i <= 200; ++i) neighbour.Send("127.0.0.1", ServerPort.Port(), Knock(i));
    size_t calls = 0; // a busy machine may answer one too late
    EXPECT_TRUE(Await([&] {
        Server.Poll(), Client.Poll();
        if (Client.Letters.size() == calls) ClientPort.Connect("127.0.0.1", ServerPort.Port(), "x"), ++calls;
        return Server.Letters == "K";
    }));
}

// Whoever forges a sender brings him no more than two answers, and takes no place from callers who answer late.
TEST_P(Udp, KnocksInOthersNamesHarmNobody) {
    UdpSocket victim("127.0.0.1");
    auto answersTo = [&](const Bytes& knock) {
        victim.Send("127.0.0.1", ServerPort.Port(), knock);
        int answers = 0;
        Await(
            [&] {
                Server.Poll();
                for (UdpSocket::Datagram answer; victim.Receive(answer);) ++answers;
                return false;
            },
            2000);
        return answers;
    };
    EXPECT_EQ(answersTo(Knock(1)), 2);
    Bytes blind = Knock(2); // he would need to hear nothing from the server to speak for his victim
    blind[8] = std::byte(0x0f), blind[9] = std::byte(0xff);
    EXPECT_EQ(answersTo(blind), 0);
    Datagram far{Knock(3)}; // and what he confirms at once tells how far away he is
    EXPECT_EQ(answersTo(far.Add(4, 0x01ff0001).Add(4, 0x00010000).Data), 0);

    auto knock = [&, last = 0](int count) mutable {
        for (const int end = last + count; last < end; ++last) {
            UdpSocket elsewhere("127.1." + std::to_string(last / 200) + "." + std::to_string(last % 200 + 1));
            elsewhere.Send("127.0.0.1", ServerPort.Port(), Knock(uint32_t(last)));
            if (last % 50 == 0) Await([&] { return Server.Poll(), false; }, 15);
        }
    };
    knock(400);
    auto getsIn = [&] {
        ENetHost* slow = enet_host_create(nullptr, 1, 2, 0, 0);
        const ENetAddress to{htonl(INADDR_LOOPBACK), uint16_t(ServerPort.Port())};
        ENetPeer* peer = enet_host_connect(slow, &to, 2, 0);
        enet_host_flush(slow);
        knock(200); // while the answer is on its way
        const bool isIn = Await(
            [&] {
                ENetEvent event;
                while (enet_host_service(slow, &event, 0) > 0)
                    if (event.type == ENET_EVENT_TYPE_CONNECT)
                        enet_peer_send(peer, 0, enet_packet_create("x", 1, ENET_PACKET_FLAG_RELIABLE));
                return Server.Poll(), Server.Letters == "K";
            },
            5000);
        enet_host_destroy(slow);
        return isIn;
    };
    EXPECT_TRUE(getsIn() || getsIn() || getsIn()) << "a busy machine may take too long for the first";
}

TEST_P(Udp, WhatNeverBecomesWholeIsntKeptForEver) {
    ENetHost* host = enet_host_create(nullptr, 1, 2, 0, 0);
    const ENetAddress to{htonl(INADDR_LOOPBACK), uint16_t(ServerPort.Port())};
    ENetPeer* peer = enet_host_connect(host, &to, 2, 0);
    auto sees = [&](const char* letters) {
        return Await(
            [&] {
                ENetEvent event;
                while (enet_host_service(host, &event, 0) > 0)
                    if (event.type == ENET_EVENT_TYPE_CONNECT)
                        enet_peer_send(peer, 0, enet_packet_create("x", 1, ENET_PACKET_FLAG_RELIABLE));
                return Server.Poll(), Server.Letters == letters;
            },
            15'000); // a busy machine takes its time to give him up
    };
    ASSERT_TRUE(sees("K"));
    for (uint32_t number = 10; number < 5000;) { // the messages before these never come
        Datagram many;
        many.Add(2, 0x8000 | peer->outgoingSessionID << 12 | peer->outgoingPeerID).Add(2, enet_time_get());
        for (int i = 0; i < 30; ++i) many.Add(2, 0x8600).Add(2, number++).Add(2, 1).Add(1, 'x');
        ENetBuffer buffer{many.Data.data(), many.Data.size()};
        enet_socket_send(host->socket, &to, &buffer, 1);
        Server.Poll();
    }
    EXPECT_TRUE(sees("KD"));
    enet_host_destroy(host);
}

// Else the rest of it would be what others have left in the memory.
TEST_P(Udp, WhatItsPiecesDontFillDoesntArrive) {
    ENetHost* host = enet_host_create(nullptr, 1, 2, 0, 0);
    const ENetAddress to{htonl(INADDR_LOOPBACK), uint16_t(ServerPort.Port())};
    ENetPeer* peer = enet_host_connect(host, &to, 2, 0);
    auto send = [&](const char* text) {
        enet_peer_send(peer, 0, enet_packet_create(text, 1, ENET_PACKET_FLAG_RELIABLE));
    };
    auto sees = [&](const char* letters) {
        return Await([&] {
            ENetEvent event;
            while (enet_host_service(host, &event, 0) > 0)
                if (event.type == ENET_EVENT_TYPE_CONNECT) send("x");
            return Server.Poll(), Server.Letters == letters;
        });
    };
    ASSERT_TRUE(sees("K"));
    ServerPort.Answer(Server.Last().Peer, UdpReason::None);
    Datagram piece; // one byte, said to be the only piece of 200
    piece.Add(2, 0x8000 | peer->outgoingSessionID << 12 | peer->outgoingPeerID).Add(2, enet_time_get());
    piece.Add(2, 0x8800).Add(2, 2).Add(2, 2).Add(2, 1).Add(4, 1).Add(4, 0).Add(4, 200).Add(4, 0).Add(1, 'x');
    ENetBuffer buffer{piece.Data.data(), piece.Data.size()};
    enet_socket_send(host->socket, &to, &buffer, 1);
    send("y");
    EXPECT_TRUE(sees("KR"));
    EXPECT_EQ(Server.Last().Data, ToBytes("y"));
    enet_host_destroy(host);
}

TEST_P(Udp, NobodyMakesReliableWhatMayGetLost) {
    ENetHost* narrow = enet_host_create(nullptr, 1, 2, 0, 0);
    narrow->mtu = ENET_PROTOCOL_MINIMUM_MTU; // as he says
    const ENetAddress to{htonl(INADDR_LOOPBACK), uint16_t(ServerPort.Port())};
    ENetPeer* peer = enet_host_connect(narrow, &to, 2, 0);
    std::vector<ENetPacket*> came;
    auto sees = [&](auto&& test) {
        return Await([&] {
            ENetEvent event;
            while (enet_host_service(narrow, &event, 0) > 0) {
                if (event.type == ENET_EVENT_TYPE_RECEIVE) came.push_back(event.packet);
                if (event.type == ENET_EVENT_TYPE_CONNECT)
                    enet_peer_send(peer, 0, enet_packet_create("x", 1, ENET_PACKET_FLAG_RELIABLE));
            }
            return Server.Poll(), test();
        });
    };
    ASSERT_TRUE(sees([&] { return Server.Letters == "K"; }));
    ServerPort.Answer(Server.Last().Peer, UdpReason::None);
    ServerPort.Send(Server.Last().Peer, Bytes(1100), UdpDelivery::Unreliable);
    ASSERT_TRUE(sees([&] { return !came.empty() && came.back()->dataLength == 1100; }));
    EXPECT_FALSE(came.back()->flags & ENET_PACKET_FLAG_RELIABLE);
    for (ENetPacket* packet : came) enet_packet_destroy(packet);
    enet_host_destroy(narrow);
}

TEST_P(Udp, WhatMeansNothingHidesNobody) {
    const int out = Join("x");
    ServerPort.Answer(Server.Last().Peer, UdpReason::None);
    ASSERT_TRUE(Sees(Client, "C"));
    UdpSocket stranger("127.0.0.1");
    std::string letters = "K";
    for (size_t size : {0, 1, 5000}) {
        for (int i = 0; i < 30; ++i) stranger.Send("127.0.0.1", ServerPort.Port(), Bytes(size));
        const int64_t before = ClientPort.Traffic().PacketsOut;
        ClientPort.Send(out, ToBytes("honest"), UdpDelivery::ReliableOrdered);
        ASSERT_TRUE(Await([&] { return ClientPort.Traffic().PacketsOut > before; }));
        letters += 'R';
        const int turns = GetParam() ? 5000 : 10;
        EXPECT_TRUE(Await([&] { return Server.Poll(), Server.Letters == letters; }, turns)) << size << " bytes";
    }
}

TEST_P(Udp, WhoCantBeAnsweredIsntHeard) {
    const int raw = socket(AF_INET, SOCK_RAW, IPPROTO_UDP);
    if (raw < 0) GTEST_SKIP() << "only the system's owner can call from port 0";
    const int out = Join("x");
    ServerPort.Answer(Server.Last().Peer, UdpReason::None);
    ASSERT_TRUE(Sees(Client, "C"));
    const int64_t before = ServerPort.Traffic().PacketsIn;
    sockaddr_in to{};
    to.sin_family = AF_INET;
    to.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    for (uint32_t i = 0; i < 100; ++i) {
        const Bytes call = Knock(i);
        const uint16_t head[4] = {0, htons(uint16_t(ServerPort.Port())), htons(uint16_t(8 + call.size())), 0};
        Bytes datagram(sizeof head);
        std::memcpy(datagram.data(), head, sizeof head);
        datagram.insert(datagram.end(), call.begin(), call.end());
        ASSERT_GT(sendto(raw, datagram.data(), datagram.size(), 0, reinterpret_cast<sockaddr*>(&to), sizeof to), 0);
    }
    close(raw);
    ClientPort.Send(out, ToBytes("honest"), UdpDelivery::ReliableOrdered);
    ASSERT_TRUE(Sees(Server, "KR"));
    EXPECT_LT(ServerPort.Traffic().PacketsIn - before, 100);
}

// Who says that he takes little at once, and confirms nothing, doesn't make all that he is owed wait in the library.
TEST_P(Udp, NobodySaysHowLittleHeTakes) {
    ENetHost* narrow = enet_host_create(nullptr, 1, 2, 10'000, 0);
    const ENetAddress to{htonl(INADDR_LOOPBACK), uint16_t(ServerPort.Port())};
    enet_host_connect(narrow, &to, 2, 0);
    ASSERT_TRUE(Await([&] {
        ENetEvent event;
        while (enet_host_service(narrow, &event, 0) > 0)
            if (event.type == ENET_EVENT_TYPE_CONNECT)
                enet_peer_send(event.peer, 0, enet_packet_create("x", 1, ENET_PACKET_FLAG_RELIABLE));
        return Server.Poll(), Server.Letters == "K";
    }));
    const int in = Server.Last().Peer;
    ServerPort.Answer(in, UdpReason::None);
    for (int i = 0; i < 50; ++i) Await([&] { return Server.Poll(), true; });
    const int64_t before = ServerPort.Traffic().PacketsOut;
    for (int i = 0; i < 25; ++i) ServerPort.Send(in, Bytes(1000), UdpDelivery::ReliableOrdered);
    Await([&] { return Server.Poll(), ServerPort.Traffic().PacketsOut - before >= 25; }, 200);
    EXPECT_GE(ServerPort.Traffic().PacketsOut - before, 25);
    enet_host_destroy(narrow);
}

TEST_P(Udp, WhatSomebodyTakesSlowlyWaitsForHim) {
    Join("x");
    const int in = Server.Last().Peer;
    ServerPort.Answer(in, UdpReason::None);
    for (int i = 0; i < 1000; ++i) ServerPort.Send(in, Bytes(1000, std::byte(i)), UdpDelivery::ReliableOrdered);
    ServerPort.Disconnect(in);
    ASSERT_TRUE(Sees(Client, "C" + std::string(1000, 'R') + "D"));
    for (size_t i = 0; i < 1000; ++i) ASSERT_EQ(Client.Events[i + 1].Data[0], std::byte(i));

    ENetHost* idle = enet_host_create(nullptr, 1, 2, 0, 0);
    const ENetAddress to{htonl(INADDR_LOOPBACK), uint16_t(ServerPort.Port())};
    ENetPeer* peer = enet_host_connect(idle, &to, 2, 0);
    ASSERT_TRUE(Await([&] {
        ENetEvent event;
        while (enet_host_service(idle, &event, 0) > 0)
            if (event.type == ENET_EVENT_TYPE_CONNECT)
                enet_peer_send(peer, 0, enet_packet_create("y", 1, ENET_PACKET_FLAG_RELIABLE));
        return Server.Poll(), Server.Letters == "KDK";
    }));
    const int slow = Server.Last().Peer;
    ServerPort.Answer(slow, UdpReason::None);
    for (int i = 0; i < 60; ++i) ServerPort.Send(slow, Bytes(60'000), UdpDelivery::ReliableOrdered);
    for (int i = 0; i < 50; ++i) Await([&] { return Server.Poll(), true; });
    EXPECT_EQ(Server.Letters, "KDK");
    for (int i = 0; i < 60; ++i) ServerPort.Send(slow, Bytes(60'000), UdpDelivery::ReliableOrdered);
    EXPECT_TRUE(Await([&] { return Server.Poll(), Server.Letters == "KDKD"; })) << "and not for ever";
    enet_host_destroy(idle);
}

INSTANTIATE_TEST_SUITE_P(, Udp, testing::Bool(),
                         [](const auto& info) { return info.param ? "WithAThread" : "Served"; });

TEST(UdpDatagrams, ComeWithTheirSender) {
    UdpSocket one("127.0.0.1"), other("127.0.0.1");
    auto wait = [] { std::this_thread::sleep_for(std::chrono::milliseconds(50)); };
    wait(); // the system begins to note arrivals a moment after somebody first wants them
    ASSERT_TRUE(one.Send("127.0.0.1", other.Port(), ToBytes("8 bytes!")));
    wait();
    UdpSocket::Datagram datagram;
    ASSERT_TRUE(Await([&] { return other.Receive(datagram); }));
    EXPECT_EQ(datagram.Address, "127.0.0.1");
    EXPECT_EQ(datagram.Port, one.Port());
    EXPECT_GE(datagram.Waited, 49) << "the way took no time";
    EXPECT_EQ(datagram.Data, ToBytes("8 bytes!"));
    EXPECT_FALSE(other.Receive(datagram));
    EXPECT_FALSE(one.Send("not an address", 1, {}));
}

} // namespace
