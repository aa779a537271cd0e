#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <deque>
#include <random>
#include <thread>

#include "tests/long_runs.h"
#include "tests/server/raw_client.h"
#include "wire/lobby_packets.h"

// Sends as much as possible to all ports of the server, from one address.
namespace tests {
namespace {

using namespace wire;

constexpr const char* Own = "127.0.0.2";

unsigned Draw() {
    static thread_local std::minstd_rand s_random{std::random_device{}()};
    return unsigned(s_random());
}

class Flood {
  public:
    explicit Flood(server::GameServer& server) : m_port(server.Port()) {
        for (int i = 0; i < 20; ++i) {
            m_guests.push_back(std::make_unique<RawClient>(server, Own));
            m_guests.back()->Patience = 300;
        }
        for (auto flood : {&Flood::Call, &Flood::Throw, &Flood::Knock, &Flood::Talk})
            m_threads.emplace_back([this, flood] {
                (void)!nice(19); // an attacker has its own processors
                while (!m_ends) (this->*flood)();
            });
    }
    ~Flood() {
        m_ends = true;
        for (std::thread& each : m_threads) each.join();
        for (const int each : m_calls) close(each);
    }
    std::atomic<int64_t> Calls = 0, Datagrams = 0, Messages = 0;

  private:
    // HTTP connections: some stay silent, some send half a request, the others sign in.
    void Call() {
        constexpr size_t MaxCalls = 3000;
        const std::string signsIn = "POST /auth/anonymous HTTP/1.1\r\nHost: here\r\nContent-Length: 2\r\n\r\n{}";
        if (m_calls.size() == MaxCalls) {
            const linger none{1, 0}; // reset: else TIME_WAIT uses up the ports
            setsockopt(m_calls.front(), SOL_SOCKET, SO_LINGER, &none, sizeof none);
            close(m_calls.front());
            m_calls.pop_front();
        }
        m_calls.push_back(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
        sockaddr_in own = To(0), server = To(m_port);
        own.sin_addr.s_addr = inet_addr(Own);
        if (bind(m_calls.back(), reinterpret_cast<sockaddr*>(&own), sizeof own) != 0 ||
            connect(m_calls.back(), reinterpret_cast<sockaddr*>(&server), sizeof server) != 0)
            return;
        const size_t part = ++Calls % 3 * signsIn.size() / 2;
        (void)!send(m_calls.back(), signsIn.data(), part, MSG_NOSIGNAL | MSG_DONTWAIT);
    }
    // Random datagrams to the UDP ports.
    void Throw() {
        wire::Bytes bytes(Draw() % 3 ? 8 : Draw() % 1400);
        for (std::byte& each : bytes) each = std::byte(Draw());
        m_socket.Send("127.0.0.1", m_port + 1 + int(Draw() % 3), bytes);
        ++Datagrams;
    }
    // Handshakes with an unknown identity.
    void Knock() {
        const sockaddr_in to = To(m_port + 2 + int(Draw() % 2));
        wire::QuicConnection call(to, wire::PresharedKey("unknown"), 1);
        call.Transmit(1, [&](auto&, wire::Datagram datagram) {
            const auto* from = reinterpret_cast<const std::byte*>(datagram.data());
            m_keyless.Send("127.0.0.1", ntohs(to.sin_port), {from, from + datagram.size()});
        });
    }
    // Signed-in guests who send without a pause, and reconnect when the server disconnects them.
    void Talk() {
        for (size_t i = 0; i < m_guests.size(); ++i) {
            RawClient& each = *m_guests[i];
            each.Serve();
            if (each.Peer == 0) each.Connect(i % 2 ? RawClient::Teams : RawClient::Matches);
            if (i % 2)
                each.Send(LobbyPacketType::OpChat, ChatReqPacket{ChatMsgChannel::PublicWorld, 0, "Buy!"});
            else
                each.Send(MatchPacketType::JoinRoom, Match::JoinRoomReqPacket());
            ++Messages;
        }
    }
    static sockaddr_in To(int port) {
        sockaddr_in to{};
        to.sin_family = AF_INET;
        to.sin_port = htons(uint16_t(port));
        to.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        return to;
    }

    const int m_port;
    std::vector<std::unique_ptr<RawClient>> m_guests;
    std::deque<int> m_calls;
    wire::UdpSocket m_socket{Own};
    wire::UdpSocket m_keyless{Own};
    std::atomic<bool> m_ends = false;
    std::vector<std::thread> m_threads;
};

struct Life {
    double Ticks = 0, Gap = 0; // ticks per second; longest time between two, in seconds
    double Late = 0;           // part of the inputs that the server replaced, as they came too late
    int Newcomers = 0;
    double SignIn = 0; // longest one in seconds
};
using Clock = std::chrono::steady_clock;
double Since(Clock::time_point then) { return std::chrono::duration<double>(Clock::now() - then).count(); }

// Some players fight a battle while others sign in.
Life Live(server::GameServer& server, std::vector<RawClient*>& people, double seconds) {
    Life life;
    std::atomic<bool> ends = false;
    std::thread newcomers([&] {
        for (; !ends; std::this_thread::sleep_for(std::chrono::milliseconds(300))) {
            const auto begun = Clock::now();
            RawClient newcomer(server, "127.0.0.3");
            // The game repeats a handshake that times out, as it may on a busy machine.
            auto connects = [&] { return newcomer.Connect(RawClient::Teams); };
            EXPECT_TRUE(newcomer.Id != 0 && (connects() || connects() || connects()));
            ++life.Newcomers;
            life.SignIn = std::max(life.SignIn, Since(begun));
        }
    });
    const auto late = [&] {
        const std::string state = server.State(), name = "\"ReplacedInputs\": ";
        return std::stoi(state.substr(state.find(name) + name.size()));
    };
    const int lateBefore = late();
    const auto begun = Clock::now();
    const int first = people.front()->Tick;
    auto last = begun;
    for (int tick = first; Since(begun) < seconds; std::this_thread::sleep_for(std::chrono::milliseconds(5))) {
        for (RawClient* each : people) {
            each->Serve();
            each->SendTick({lockstep::TickInputFlags::Repeatable, {}, {}});
        }
        if (std::exchange(tick, people.front()->Tick) == tick) continue;
        life.Gap = std::max(life.Gap, Since(last));
        last = Clock::now();
    }
    life.Ticks = (people.front()->Tick - first) / Since(begun);
    life.Late = double(late() - lateBefore) / double(people.front()->Tick - first) / double(people.size());
    ends = true;
    newcomers.join();
    return life;
}

// With voice chat, so that one of the two ports has a thread. Environment: FLOOD=60 sets the duration in seconds.
TEST(Flooded, ServerServesTheOthers) {
    server::GameServer server({.HasVoice = true, .ExemptsLocalhost = false, .StartTimeout = 600'000});
    server.Start();
    std::vector<std::unique_ptr<RawClient>> all;
    std::vector<RawClient*> people;
    for (int i = 0; i < 6; ++i) people.push_back(all.emplace_back(std::make_unique<RawClient>(server)).get());
    ASSERT_TRUE(RawClient::Enter(people));
    const Life quiet = Live(server, people, 5);
    Flood flood(server);
    Live(server, people, 1); // lets the server catch up
    const Life loud = Live(server, people, Setting("FLOOD", 8));
    for (const Life* each : {&quiet, &loud})
        std::printf(
            "%.1f ticks a second, longest gap %.0f ms, %.0f %% late inputs; %d newcomers, longest sign-in %.2f s\n",
            each->Ticks, each->Gap * 1000, each->Late * 100, each->Newcomers, each->SignIn);
    std::printf("meanwhile %ld connections, %ld datagrams and %ld messages came from one machine\n", long(flood.Calls),
                long(flood.Datagrams), long(flood.Messages));
    EXPECT_GT(loud.Ticks, quiet.Ticks * 0.95);
    EXPECT_LT(loud.Late, 0.6); // 0.9 if handshakes aren't limited; up to 0.4 on a busy machine
    EXPECT_GT(loud.Newcomers, 0);
    for (RawClient* each : people) EXPECT_EQ(each->Connections, 0);
}

} // namespace
} // namespace tests
