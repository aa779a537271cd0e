#include "wire/udp.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/time.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <cstring>
#include <functional>
#include <memory>
#include <thread>
#include <vector>

#include "common/errors.h"

using namespace wire;
using Kind = UdpEvent::Kind;

// Replaces the C library's gettimeofday, so that a test can adjust the wall clock for all libraries.
static std::atomic<int> g_adjustment = 0; // seconds
int gettimeofday(timeval* time, void*) noexcept {
    timespec now{};
    clock_gettime(CLOCK_REALTIME, &now);
    *time = {now.tv_sec + g_adjustment, now.tv_nsec / 1000};
    return 0;
}

namespace {

Bytes ToBytes(std::string_view text) {
    auto from = reinterpret_cast<const std::byte*>(text.data());
    return {from, from + text.size()};
}

std::string SecretOf(const std::string& identity) { // for the tokens that the tests use
    for (const char* key : {"secret", "wrong", "a", "b", "x", "k", "key", "y"})
        if (const PresharedKey each(key); each.Identity == identity) return each.Secret;
    return {};
}

// An endpoint's events, one letter each: H(andshake) C(onnected) D(isconnected) E(rror) R(eceived).
struct Log {
    UdpEndpoint& Endpoint;
    std::string Letters = {};
    std::vector<UdpEvent> Events = {};
    int RoundTrip = -1; // ms

    void Poll() {
        Endpoint.Serve();
        UdpEvent event;
        while (Endpoint.Poll(event)) {
            if (event.What == Kind::Latency) {
                RoundTrip = event.Milliseconds;
                continue;
            }
            Letters += "HCDER"[int(event.What)];
            Events.push_back(event);
        }
    }
    const UdpEvent& Last() const { return Events.back(); }
};
bool Await(const std::function<bool()>& test, int milliseconds = 30'000) { // a busy machine drops datagrams
    for (int i = 0; i < milliseconds; ++i) {
        if (test()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return false;
}

// With a server that has a thread, and with one that the test serves.
struct Udp : testing::TestWithParam<bool> {
    UdpEndpoint ServerPort{{.Address = "127.0.0.1", .SecretOf = SecretOf, .MaxClosing = 1, .HasThread = GetParam()}};
    UdpEndpoint ClientPort;
    Log Server{ServerPort}, Client{ClientPort};

    bool Sees(Log& log, const std::string& letters) {
        return Await([&] {
            ServerPort.Serve();
            log.Poll();
            return log.Letters == letters;
        });
    }
    bool PollUntil(const std::function<bool()>& test, int milliseconds = 30'000) {
        auto poll = [&] {
            Server.Poll();
            Client.Poll();
            return test();
        };
        return Await(poll, milliseconds);
    }
    int Join(const std::string& key) {
        for (int attempt = 0; attempt < 5; ++attempt) { // on a busy machine a handshake may time out
            const int peer = ClientPort.Connect("127.0.0.1", ServerPort.Port(), key);
            auto hasHandshake = [&] {
                Server.Poll();
                return !Server.Events.empty() && Server.Last().What == Kind::Handshake;
            };
            if (Await(hasHandshake, 10'000)) return peer;
            Client.Poll();
            Client.Letters.clear();
        }
        ADD_FAILURE() << "no handshake";
        return 0;
    }
};

TEST_P(Udp, DeliversMessagesOfAnySizeInOrder) {
    int out = Join("secret");
    EXPECT_EQ(Server.Last().Text, PresharedKey("secret").Identity);
    int in = Server.Last().Peer;
    ServerPort.Answer(in, UdpReason::None);
    ASSERT_TRUE(Sees(Client, "C"));
    EXPECT_EQ(Client.Last().Peer, out);

    {
        const UdpEndpoint::Batch together(ClientPort);
        for (size_t size : {1, 1000, 69'000, 3})
            ClientPort.Send(out, Bytes(size, std::byte(size)), UdpDelivery::ReliableOrdered);
    }
    ASSERT_TRUE(Sees(Server, "HRRRR"));
    for (int i = 0; size_t size : {1, 1000, 69'000, 3})
        EXPECT_EQ(Server.Events[++i].Data, Bytes(size, std::byte(size)));
    ServerPort.Send(in, ToBytes("back"), UdpDelivery::Unreliable);
    ASSERT_TRUE(Sees(Client, "CR"));
    EXPECT_EQ(Client.Last().Data, ToBytes("back"));
    EXPECT_GT(ClientPort.Traffic().BytesOut, 70'000);
    EXPECT_GE(Client.RoundTrip, 0) << "the client shows it, and predicts by it";

    ServerPort.Send(in, ToBytes("last words"), UdpDelivery::ReliableOrdered);
    ServerPort.Disconnect(in);
    ASSERT_TRUE(Sees(Client, "CRRD"));
    EXPECT_EQ(Client.Events[2].Data, ToBytes("last words"));
    EXPECT_EQ(Client.Last().Reason, UdpReason::Left);
}

TEST_P(Udp, ARefusalCarriesItsReason) {
    Join("wrong");
    ServerPort.Answer(Server.Last().Peer, UdpReason::WrongKey);
    ASSERT_TRUE(Sees(Client, "D"));
    EXPECT_EQ(Client.Last().Reason, UdpReason::WrongKey);
    ASSERT_TRUE(Sees(Server, "HD"));
}

TEST_P(Udp, AClosingConnectionIsReportedBeforeANewOne) {
    int old = Join("a");
    ServerPort.Answer(Server.Last().Peer, UdpReason::None);
    ASSERT_TRUE(Sees(Client, "C"));
    ClientPort.Send(old, Bytes(60'000), UdpDelivery::ReliableOrdered); // its close has to wait
    ClientPort.Disconnect(old);
    int next = ClientPort.Connect("127.0.0.1", ServerPort.Port(), "b");
    int in = 0;
    ASSERT_TRUE(Await([&] {
        Server.Poll();
        for (const UdpEvent& event : Server.Events)
            if (event.Text == PresharedKey("b").Identity) in = event.Peer;
        return in != 0;
    }));
    ServerPort.Answer(in, UdpReason::None);
    ASSERT_TRUE(Sees(Client, "CDC"));
    EXPECT_EQ(Client.Events[1].Peer, old);
    EXPECT_EQ(Client.Last().Peer, next);
}

TEST_P(Udp, AnAbandonedAttemptIsReportedOnce) {
    ClientPort.Disconnect(ClientPort.Connect("127.0.0.1", ServerPort.Port(), "x"));
    ASSERT_TRUE(Sees(Client, "D"));
    EXPECT_TRUE(Server.Letters.empty());

    ClientPort.Connect("no.such.host.invalid", 1, "x");
    ASSERT_TRUE(Sees(Client, "DED"));
}

TEST_P(Udp, ADestroyedEndpointClosesItsConnections) {
    auto guest = std::make_unique<UdpEndpoint>();
    guest->Connect("127.0.0.1", ServerPort.Port(), "x");
    ASSERT_TRUE(Sees(Server, "H"));
    ServerPort.Answer(Server.Last().Peer, UdpReason::None);
    UdpEvent event;
    ASSERT_TRUE(Await([&] {
        ServerPort.Serve();
        return guest->Poll(event) && event.What == Kind::Connected;
    }));
    guest.reset();
    EXPECT_TRUE(Sees(Server, "HD"));
    EXPECT_THROW(UdpEndpoint({.Address = "127.0.0.1", .Port = ServerPort.Port(), .SecretOf = SecretOf}),
                 common::InvalidOperationError);
}

TEST_P(Udp, AnAdjustedClockEndsNoConnection) {
    const int out = Join("k");
    ServerPort.Answer(Server.Last().Peer, UdpReason::None);
    ASSERT_TRUE(Sees(Client, "C"));
    for (const int seconds : {-1, 20, 4000}) {
        g_adjustment += seconds;
        ClientPort.Send(out, ToBytes("x"), UdpDelivery::ReliableOrdered);
        PollUntil([] { return false; }, 200);
    }
    g_adjustment = 0;
    EXPECT_EQ(Client.Letters, "C");
    EXPECT_EQ(Server.Letters.find_first_of("DE"), std::string::npos) << Server.Letters;
}

// When the client disappears without a close, the server sends until its idle timeout.
TEST_P(Udp, LatePacketsDontReachALaterConnection) {
    for (int i = 0; i < 12; ++i) {
        const int out = ClientPort.Connect("127.0.0.1", ServerPort.Port(), "key");
        ASSERT_TRUE(PollUntil([&] { return std::ranges::count(Server.Letters, 'H') == i + 1; }));
        const int in =
            std::ranges::find(Server.Events.rbegin(), Server.Events.rend(), Kind::Handshake, &UdpEvent::What)->Peer;
        ServerPort.Answer(in, UdpReason::None);
        ASSERT_TRUE(PollUntil([&] { return std::ranges::count(Client.Letters, 'C') == i + 1; }));
        PollUntil([&] { return Client.Letters.ends_with('R'); }, 300);
        ASSERT_FALSE(Client.Letters.ends_with('R')) << "after " << i << " others";
        ClientPort.Cut(out);
        Client.Poll();
        ServerPort.Send(in, ToBytes("old"), UdpDelivery::ReliableOrdered);
    }
}

TEST_P(Udp, InvalidDatagramsDelayNoConnection) {
    const int out = Join("x");
    ServerPort.Answer(Server.Last().Peer, UdpReason::None);
    ASSERT_TRUE(Sees(Client, "C"));
    UdpSocket stranger("127.0.0.1");
    std::string letters = "H";
    for (size_t size : {0, 1, 5000}) {
        for (int i = 0; i < 30; ++i) stranger.Send("127.0.0.1", ServerPort.Port(), Bytes(size));
        const int64_t before = ClientPort.Traffic().PacketsOut;
        ClientPort.Send(out, ToBytes("honest"), UdpDelivery::ReliableOrdered);
        ASSERT_TRUE(Await([&] { return ClientPort.Traffic().PacketsOut > before; }));
        letters += 'R';
        const int turns = GetParam() ? 5000 : 10;
        EXPECT_TRUE(PollUntil([&] { return Server.Letters == letters; }, turns)) << size << " bytes";
    }
}

TEST_P(Udp, ADeadServerIsNoticedByTheIdleTimeout) {
    if (!GetParam()) return; // makes no difference to a dead server
    Join("x");
    ServerPort.Answer(Server.Last().Peer, UdpReason::None);
    ASSERT_TRUE(Sees(Client, "C"));
    auto before = std::chrono::steady_clock::now();
    ServerPort.Cut(Server.Last().Peer);
    ASSERT_TRUE(PollUntil([&] { return Client.Letters == "CD"; }, 9000));
    EXPECT_GT(std::chrono::steady_clock::now() - before, std::chrono::seconds(2));
}

TEST_P(Udp, ACloseWaitsForAllReliableMessages) {
    for (int closed = 0; closed < 2; ++closed) { // MaxClosing is 1: the first must free its place
        Join("x");
        const int in = Server.Last().Peer;
        ServerPort.Answer(in, UdpReason::None);
        for (int i = 0; i < 1000; ++i) ServerPort.Send(in, Bytes(1000, std::byte(i)), UdpDelivery::ReliableOrdered);
        ServerPort.Disconnect(in);
        ASSERT_TRUE(Sees(Client, "C" + std::string(1000, 'R') + "D")) << closed;
        for (size_t i = 0; i < 1000; ++i) ASSERT_EQ(Client.Events[i + 1].Data[0], std::byte(i));
        Client.Letters.clear();
        Client.Events.clear();
    }
}

// As in a server that hangs during a flood: its memory mustn't grow, and no reliable message may get lost.
TEST_P(Udp, ReceivesNothingWhileTooManyEventsWait) {
    UdpEndpoint hanging({.Address = "127.0.0.1", .SecretOf = SecretOf, .MaxWaiting = 50'000, .HasThread = GetParam()});
    Log server{hanging};
    auto sees = [&](Log& log, const std::string& letters) {
        return Await([&] {
            server.Poll();
            log.Poll();
            return log.Letters == letters;
        });
    };
    const int out = ClientPort.Connect("127.0.0.1", hanging.Port(), "x");
    ASSERT_TRUE(sees(server, "H"));
    hanging.Answer(server.Last().Peer, UdpReason::None);
    ASSERT_TRUE(sees(Client, "C"));
    for (int i = 0; i < 1000; ++i) ClientPort.Send(out, Bytes(1000, std::byte(i)), UdpDelivery::ReliableOrdered);
    auto hasMost = [&] {
        hanging.Serve();
        return hanging.Traffic().BytesIn > 600'000;
    };
    EXPECT_FALSE(Await(hasMost, 1000));
    ASSERT_TRUE(sees(server, "H" + std::string(1000, 'R')));
    for (size_t i = 0; i < 1000; ++i) ASSERT_EQ(server.Events[i + 1].Data[0], std::byte(i));
}

TEST(UdpClose, WaitsForFewSilentClients) {
    UdpEndpoint serverPort({.Address = "127.0.0.1", .SecretOf = SecretOf, .MaxClosing = 2, .HasThread = false}), guest;
    Log server{serverPort}, client{guest};
    auto sees = [&](Log& log, char letter, int times) {
        return Await([&] {
            server.Poll();
            client.Poll();
            return std::ranges::count(log.Letters, letter) >= times;
        });
    };
    for (int i = 1; i <= 5; ++i) {
        const int out = guest.Connect("127.0.0.1", serverPort.Port(), "key");
        ASSERT_TRUE(sees(server, 'H', i));
        const int in =
            std::ranges::find(server.Events.rbegin(), server.Events.rend(), Kind::Handshake, &UdpEvent::What)->Peer;
        serverPort.Answer(in, UdpReason::None);
        ASSERT_TRUE(sees(client, 'C', i));
        guest.Cut(out);
        ASSERT_TRUE(sees(client, 'D', i));
        serverPort.Send(in, ToBytes("unheard"), UdpDelivery::ReliableOrdered);
        serverPort.Disconnect(in);
    }
    server.Poll();
    EXPECT_GE(std::ranges::count(server.Letters, 'D'), 3);
}

// Relays and records datagrams. A new socket towards the server gives the client another address.
struct Relay {
    int Server, Client = 0;
    UdpSocket Near{"127.0.0.1"};
    std::array<std::unique_ptr<UdpSocket>, 2> Far = {std::make_unique<UdpSocket>("127.0.0.1"), nullptr};
    std::string Passed = {};
    void Forward() {
        for (UdpSocket::Datagram each; Near.Receive(each); Client = each.Port) Pass(*Far[0], Server, each.Data);
        for (auto& far : Far)
            for (UdpSocket::Datagram each; far && far->Receive(each);) Pass(Near, Client, each.Data);
    }
    void Pass(UdpSocket& by, int port, const Bytes& data) {
        Passed.append(reinterpret_cast<const char*>(data.data()), data.size());
        by.Send("127.0.0.1", port, data);
    }
};

// The address changes when a phone switches networks, or a router forgets a NAT mapping. Some changes lead back to a
// former address.
TEST_P(Udp, AConnectionSurvivesAChangeOfAddress) {
    Relay relay{ServerPort.Port()};
    auto see = [&](Log& log, const std::string& letters) {
        return PollUntil([&] {
            relay.Forward();
            return log.Letters == letters;
        });
    };
    const int out = ClientPort.Connect("127.0.0.1", relay.Near.Port(), "secret");
    ASSERT_TRUE(see(Server, "H"));
    const int in = Server.Last().Peer;
    ServerPort.Answer(in, UdpReason::None);
    ASSERT_TRUE(see(Client, "C"));
    std::string heard = "H", answered = "C";
    for (int i = 0; i < 6; ++i) {
        std::swap(relay.Far[0], relay.Far[1]);
        if (!relay.Far[0] || i > 3) relay.Far[0] = std::make_unique<UdpSocket>("127.0.0.1");
        ClientPort.Send(out, ToBytes("a confidential message"), UdpDelivery::ReliableOrdered);
        ASSERT_TRUE(see(Server, heard += 'R'));
        if (i < 3) continue;
        ServerPort.Send(in, ToBytes("an answer"), UdpDelivery::Unreliable);
        ASSERT_TRUE(see(Client, answered += 'R')) << "after " << i << " changes";
    }
    for (const char* secret : {"secret", "confidential", "answer"})
        EXPECT_EQ(relay.Passed.find(secret), std::string::npos);
}

TEST_P(Udp, NoMessageOvertakesTheAcceptance) {
    Relay relay{ServerPort.Port()};
    ClientPort.Connect("127.0.0.1", relay.Near.Port(), "secret");
    ASSERT_TRUE(PollUntil([&] {
        relay.Forward();
        return Server.Letters == "H";
    }));
    const int in = Server.Last().Peer;
    ServerPort.Answer(in, UdpReason::None);
    // All datagrams before the one with this message get lost. Its size leaves no room for the acceptance in it.
    constexpr size_t size = QuicConnection::MaxUnreliable;
    ServerPort.Send(in, Bytes(size), UdpDelivery::Unreliable);
    UdpSocket::Datagram early;
    ASSERT_TRUE(Await([&] {
        ServerPort.Serve();
        return relay.Far[0]->Receive(early) && early.Data.size() > size;
    }));
    relay.Pass(relay.Near, relay.Client, early.Data);
    ServerPort.Send(in, ToBytes("later"), UdpDelivery::ReliableOrdered);
    ASSERT_TRUE(PollUntil([&] {
        relay.Forward();
        return Client.Letters.size() > 1;
    }));
    EXPECT_EQ(Client.Letters, "CR");
    EXPECT_EQ(Client.Last().Data, ToBytes("later"));
}

TEST_P(Udp, UnknownIdentitiesHoldNoHandshake) {
    for (int i = 0; i < 300; ++i) ClientPort.Connect("127.0.0.1", ServerPort.Port(), "nobody's");
    ASSERT_TRUE(Sees(Client, std::string(300, 'D')));
    EXPECT_EQ(Client.Last().Reason, UdpReason::WrongKey);
    EXPECT_EQ(Server.Letters, "");
    Join("x");
}

// Initial packets with spoofed addresses leave incomplete handshakes; the server then validates addresses by a Retry.
TEST_P(Udp, SpoofedInitialPacketsKeepNoClientOut) {
    const PresharedKey key("x");
    const sockaddr_in to{.sin_family = AF_INET, .sin_port = htons(1), .sin_addr = {}, .sin_zero = {}};
    for (int i = 0; i < 1000; ++i) {
        UdpSocket forged("127.1." + std::to_string(i / 200) + "." + std::to_string(i % 200 + 1));
        QuicConnection call(to, key, 1);
        call.Transmit(1, [&](auto&, Datagram datagram) {
            const auto* from = reinterpret_cast<const std::byte*>(datagram.data());
            forged.Send("127.0.0.1", ServerPort.Port(), {from, from + datagram.size()});
        });
        if (i % 100 == 0) Server.Poll();
    }
    Join("x");
    EXPECT_EQ(Server.Letters, "H");
}

// A client's first steps, one datagram of the server at a time.
struct Caller {
    const sockaddr_in To{.sin_family = AF_INET, .sin_port = htons(1), .sin_addr = {}, .sin_zero = {}};
    Log& Server;
    UdpSocket Socket;
    QuicConnection Connection{To, PresharedKey("x"), 1};

    Caller(Log& server, const char* address) : Server(server), Socket(address) { Transmit(); }
    void Transmit() {
        Connection.Transmit(1, [this](auto&, Datagram datagram) {
            const auto* data = reinterpret_cast<const std::byte*>(datagram.data());
            Socket.Send("127.0.0.1", Server.Endpoint.Port(), {data, data + datagram.size()});
        });
        Server.Poll();
    }
    bool Answer() {
        UdpSocket::Datagram next;
        if (!Socket.Receive(next)) return false;
        Connection.Receive(To, {reinterpret_cast<const uint8_t*>(next.Data.data()), next.Data.size()}, 1);
        Transmit();
        return true;
    }
};

TEST(UdpHandshakes, OfFewAddressesKeepNoOthersOut) {
    UdpEndpoint port({.Address = "127.0.0.1", .SecretOf = SecretOf, .HasThread = false});
    Log server{port};
    const char* const few[] = {"127.0.0.2", "127.0.0.3", "127.0.0.4"};
    for (int i = 0; i < 500; ++i) Caller(server, few[i % 3]); // from now on the server sends a Retry first
    Caller honest(server, "127.0.0.1");
    ASSERT_TRUE(honest.Answer());
    for (int i = 0; i < 600; ++i) ASSERT_TRUE(Caller(server, few[i % 3]).Answer());
    while (honest.Answer()) {
    }
    EXPECT_EQ(server.Letters, "H");

    // An open connection keeps its place, though its address now has the most incomplete handshakes.
    const int in = server.Last().Peer;
    for (int i = 0; i < 150; ++i) ASSERT_TRUE(Caller(server, "127.0.0.1").Answer());
    port.Answer(in, UdpReason::None);
    while (honest.Answer()) {
    }
    EXPECT_EQ(honest.Connection.Received.size(), 1u);
    server.Letters.clear();

    // The limit of all clients together is used up.
    std::vector<std::unique_ptr<Caller>> school(60);
    for (auto& each : school) each = std::make_unique<Caller>(server, "127.0.0.5");
    for (auto& each : school) ASSERT_TRUE(each->Answer());
    for (auto& each : school)
        while (each->Answer()) {
        }
    EXPECT_EQ(server.Letters, std::string(school.size(), 'H'));
}

INSTANTIATE_TEST_SUITE_P(, Udp, testing::Bool(),
                         [](const auto& info) { return info.param ? "WithAThread" : "Served"; });

TEST(UdpDatagrams, HaveTheSendersAddress) {
    UdpSocket one("127.0.0.1"), other("127.0.0.1");
    auto wait = [] { std::this_thread::sleep_for(std::chrono::milliseconds(50)); };
    wait(); // the kernel enables timestamps with a delay
    ASSERT_TRUE(one.Send("127.0.0.1", other.Port(), ToBytes("8 bytes!")));
    wait();
    UdpSocket::Datagram datagram;
    ASSERT_TRUE(Await([&] { return other.Receive(datagram); }));
    EXPECT_EQ(datagram.Address, "127.0.0.1");
    EXPECT_EQ(datagram.Port, one.Port());
    EXPECT_GE(datagram.Waited, 49) << "the transit took no time";
    EXPECT_EQ(datagram.Data, ToBytes("8 bytes!"));
    EXPECT_FALSE(other.Receive(datagram));
    EXPECT_FALSE(one.Send("not an address", 1, {}));
}

} // namespace
