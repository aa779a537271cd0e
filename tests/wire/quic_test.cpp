#include "wire/quic.h"

#include <gtest/gtest.h>
#include <malloc.h>

#include <algorithm>
#include <cstring>
#include <deque>
#include <memory>
#include <random>
#include <utility>
#include <vector>

#include "common/errors.h"

using namespace wire;

// Writes random frames, in place of what the packets of an authenticated client should contain.
static struct {
    std::minstd_rand Random;
    bool IsWriting = false, IsReversing = false;
    std::vector<uint8_t> Frames; // contents of each packet; empty: those of the connection

    uint8_t Draw(int count) { return uint8_t(Random() % unsigned(count)); }
    Bytes Frame() {
        static constexpr struct {
            uint8_t Type, Numbers, Rest;
        } Kinds[] = {{0x02, 4, 0},  {0x04, 3, 0},  {0x05, 2, 0}, {0x06, 1, 1}, {0x0a, 1, 1}, {0x0e, 2, 1},
                     {0x0f, 2, 1},  {0x10, 1, 0},  {0x11, 2, 0}, {0x12, 1, 0}, {0x13, 1, 0}, {0x14, 1, 0},
                     {0x15, 2, 0},  {0x17, 1, 0},  {0x19, 1, 0}, {0x1a, 0, 8}, {0x1b, 0, 8}, {0x1e, 0, 0},
                     {0x18, 2, 25}, {0x18, 2, 25}, {0x31, 0, 1}};
        const auto& [type, numbers, rest] = Kinds[Draw(std::size(Kinds))];
        Bytes out{std::byte(type)};
        for (int i = 0; i < numbers; ++i) out.push_back(std::byte(Draw(Draw(4) ? 6 : 64)));
        if (type == 0x18) std::sort(out.rbegin(), out.rend() - 1); // Retire Prior To isn't above Sequence Number
        const std::byte same = out[numbers > 0 ? 1 : 0];
        if (rest > 0) out.push_back(std::byte(rest == 1 ? 0 : 8)); // a length
        if (rest > 1) out.resize(out.size() + rest - 1, same);
        return out;
    }
    void Fill(Bytes& packet) {
        std::ranges::fill(packet, std::byte(0));
        for (size_t at = 0; Draw(6);) {
            const Bytes frame = Frame();
            if (at + frame.size() > packet.size()) return;
            std::ranges::copy(frame, packet.begin() + ptrdiff_t(at));
            at += frame.size();
        }
    }
} g_rogue;

// Overrides the function of ngtcp2's crypto library, to replace frames before their encryption.
extern "C" int ngtcp2_crypto_encrypt_cb(uint8_t* out, const ngtcp2_crypto_aead* aead,
                                        const ngtcp2_crypto_aead_ctx* context, const uint8_t* text, size_t size,
                                        const uint8_t* nonce, size_t nonceSize, const uint8_t* head, size_t headSize) {
    Bytes other(size);
    const bool isHandshake = head[0] & 0x80;
    if (g_rogue.IsWriting && !isHandshake && g_rogue.Draw(3) == 0) {
        g_rogue.Fill(other);
        text = reinterpret_cast<const uint8_t*>(other.data());
    }
    if (!g_rogue.Frames.empty() && g_rogue.Frames.size() <= size) {
        std::memcpy(other.data(), g_rogue.Frames.data(), g_rogue.Frames.size());
        text = reinterpret_cast<const uint8_t*>(other.data());
    }
    if (g_rogue.IsReversing) { // swaps the numbers of packets 0 and 1
        if (head[headSize - 1] == 1) {
            other[0] = std::byte(0x02); // acknowledges the answer to the first packet
            other[5] = std::byte(0x01); // requires another one
            text = reinterpret_cast<const uint8_t*>(other.data());
        }
        const_cast<uint8_t*>(head)[headSize - 1] ^= 1;
        const_cast<uint8_t*>(nonce)[nonceSize - 1] ^= 1;
    }
    return ngtcp2_crypto_encrypt(out, aead, context, text, size, nonce, nonceSize, head, headSize) == 0
               ? 0
               : NGTCP2_ERR_CALLBACK_FAILURE;
}

// A client and a server without sockets, in simulated time.
struct Connections {
    const PresharedKey Key{"token"};
    QuicListener Port{[this](const std::string& identity) { return identity == Key.Identity ? Key.Secret : ""; }};
    const sockaddr_in ServerAddress{.sin_family = AF_INET, .sin_port = 1, .sin_addr = {}, .sin_zero = {}};
    sockaddr_in ClientAddress = ServerAddress;
    QuicTime Now, Delay = 0; // Delay: of each datagram, one way
    QuicConnection Client;
    std::unique_ptr<QuicConnection> Server;
    struct Sent {
        QuicTime Due;
        bool IsToServer;
        std::vector<uint8_t> Data;
    };
    std::deque<Sent> InFlight;
    std::minstd_rand Random;
    unsigned Loss = 0; // percent

    explicit Connections(QuicTime now = 1) : Now(now), Client(ServerAddress, Key, now) {}
    Connections(QuicTime now, const PresharedKey& key) : Now(now), Client(ServerAddress, key, now) {}

    bool AreOpen() const { return Client.IsOpen() && Server && Server->IsOpen(); }
    bool AreOver() const { return Client.IsOver() || (Server && Server->IsOver()); }
    void TransmitClient() {
        Client.Transmit(Now, Sender(true));
        Deliver();
    }
    void TransmitServer() {
        if (!Server) return;
        Server->Transmit(Now, Sender(false));
        if (Server->IsOver()) Server->Close(0, Now, Sender(false));
        Deliver();
    }

  private:
    QuicConnection::Sender Sender(bool isToServer) {
        return [this, isToServer](auto& to, Datagram datagram) {
            const bool isStale = !isToServer && to.sin_port != ClientAddress.sin_port; // the client has moved
            if (isStale || Random() % 100 < Loss) return;
            InFlight.push_back({Now + Delay, isToServer, {datagram.begin(), datagram.end()}});
        };
    }
    void Deliver() {
        for (; !InFlight.empty() && InFlight.front().Due <= Now; InFlight.pop_front()) {
            const Sent& next = InFlight.front();
            if (!next.IsToServer)
                Client.Receive(ServerAddress, next.Data, Now);
            else if (Server)
                Server->Receive(ClientAddress, next.Data, Now);
            else
                Server = std::make_unique<QuicConnection>(Port, ClientAddress, next.Data, Now);
        }
    }
};

// They fail an assertion of ngtcp2 0.12.
TEST(Quic, PacketsInReverseOrderDontEndTheServer) {
    Connections both;
    for (int i = 0; i < 2; ++i) {
        both.Now += 1'000'000'000;
        g_rogue.IsReversing = true;
        both.TransmitClient();
        g_rogue.IsReversing = false;
        both.Server->Transmit(both.Now, [](auto&, auto) {});
    }
    both.Server.reset();
    EXPECT_TRUE(both.Port.Connections.empty());
}

// They could end the server: see ReadInitial.
TEST(Quic, ClientsWithAConnectionIdAreRefused) {
    Connections both;
    both.Client.Transmit(both.Now, [&](auto&, Datagram initial) {
        std::vector<uint8_t> other(initial.begin(), initial.end());
        const size_t size = 6 + other[5]; // where the size of the client's ID is, behind the server's ID
        other[size] = 8;
        other.insert(other.begin() + ptrdiff_t(size) + 1, 8, 0);
        EXPECT_THROW(QuicConnection(both.Port, both.ClientAddress, other, both.Now), common::DataError);
    });
}

TEST(Quic, TlsKeyUpdatesAreRefused) {
    Connections both;
    while (!both.AreOpen()) {
        both.TransmitClient();
        both.TransmitServer();
    }
    both.Client.Send(Bytes(50), false, both.Now);
    g_rogue.Frames = {0x06, 0, 5, 24, 0, 0, 1, 0}; // a CRYPTO frame with TLS's KeyUpdate
    both.TransmitClient();
    g_rogue.Frames.clear();
    both.TransmitServer();
    EXPECT_TRUE(both.Client.IsOver()) << "the server tells the client, unlike after a failed assertion";
}

// Otherwise the server would collect up to 4 GB for one message.
TEST(Quic, AnOversizedMessageEndsTheConnection) {
    Connections both;
    both.Client.Send(Bytes(QuicConnection::MaxReliable + 1), true, both.Now);
    for (int turn = 0; turn < 100 && !both.AreOver(); ++turn) {
        both.TransmitClient();
        both.TransmitServer();
    }
    EXPECT_TRUE(both.Server->IsOver());
}

// With 0.12, ngtcp2 calls abort.
TEST(Quic, AConnectionIdThatIsRetiredTwiceDoesntEndTheClient) {
    Connections both;
    while (!both.AreOpen()) {
        both.TransmitClient();
        both.TransmitServer();
    }
    both.Server->Send(Bytes(500), false, both.Now);
    for (const uint8_t number : {9, 3, 3}) { // NEW_CONNECTION_ID frames; the first one retires all below 9
        g_rogue.Frames.insert(g_rogue.Frames.end(), {0x18, number, number, 8});
        g_rogue.Frames.insert(g_rogue.Frames.end(), 8 + 16, number);
    }
    both.TransmitServer();
    g_rogue.Frames.clear();
    both.Client.Transmit(both.Now, [](auto&, auto) {});
}

TEST(Quic, AMalformedFrameDoesntEndTheServer) {
    int opened = 0;
    for (QuicTime life = 1; life <= 500; ++life) {
        g_rogue.Random.seed(unsigned(life));
        Connections both(life * 1'000'000'000'000);
        for (int turn = 0; turn < 100 && !both.AreOver(); ++turn) {
            both.Now += g_rogue.Draw(40) * 1'000'000;
            g_rogue.IsWriting = both.Server && both.Server->IsOpen() && turn > 10;
            if (g_rogue.IsWriting && g_rogue.Draw(5) == 0) both.ClientAddress.sin_port = g_rogue.Draw(3);
            if (both.Client.IsOpen()) both.Client.Send(Bytes(500), false, both.Now);
            both.TransmitClient();
            g_rogue.IsWriting = false;
            if (both.AreOpen()) {
                both.Server->Send(Bytes(100), false, both.Now);
                both.Server->Send(Bytes(100), true, both.Now);
            }
            both.TransmitServer();
        }
        opened += both.Server && both.Server->IsOpen();
        both.Server.reset();
        EXPECT_TRUE(both.Port.Connections.empty());
    }
    EXPECT_EQ(opened, 500);
}

TEST(Quic, AKnownIdentityWithoutItsSecretIsRefused) {
    PresharedKey forged("another token");
    forged.Identity = PresharedKey("token").Identity;
    Connections both(1, forged);
    for (int turn = 0; turn < 10; ++turn) {
        both.TransmitClient();
        both.TransmitServer();
    }
    EXPECT_TRUE(both.Client.IsRefused());
    EXPECT_FALSE(both.Server->IsOpen());
}

// An outage fills the congestion window with lost packets. Afterwards the client may have another address, for which
// the window is smaller.
TEST(Quic, UnreliableMessagesResumeAfterAnOutageWithoutDelay) {
    constexpr QuicTime Tick = 10'000'000, Second = 100 * Tick;
    for (const auto& [size, moves] : {std::pair(size_t(1000), false), std::pair(size_t(300), true)}) {
        Connections both;
        both.Delay = 3 * Tick;
        QuicTime latest = 0, last = 0, longestGap = 0;
        for (int tick = 0; tick < 60'000; ++tick) {
            both.Now += Tick;
            const unsigned loss = both.Now / Second % 12 < 9 ? 2 : 100;
            if (moves && loss < std::exchange(both.Loss, loss)) ++both.ClientAddress.sin_port;
            both.Loss = loss;
            if (both.AreOpen() && tick % 3 == 0) {
                Bytes message(size);
                std::memcpy(message.data(), &both.Now, sizeof both.Now);
                both.Server->Send(message, false, both.Now);
                both.Client.Send(Bytes(50), false, both.Now);
            }
            both.TransmitClient();
            both.TransmitServer();
            for (const auto& message : std::exchange(both.Client.Received, {})) {
                QuicTime sent;
                std::memcpy(&sent, message.Data.data(), sizeof sent);
                latest = std::max(latest, both.Now - sent);
                longestGap = std::max(longestGap, both.Now - std::exchange(last, both.Now));
            }
        }
        EXPECT_LT(std::max(longestGap, both.Now - last), 6 * Second) << size;
        EXPECT_LE(latest, QuicConnection::MaxWait + both.Delay) << size;
    }
}

// Lost path validation packets stay in the congestion window, and must not fill it for good.
TEST(Quic, MigrationsWithPacketLossEndNoConnection) {
    Connections both;
    both.Loss = 10;
    QuicTime heard = 0;
    for (int tick = 0; tick < 60'000; ++tick) { // as in a battle, where a client sends only while it gets ticks
        both.Now += 33'000'000;
        if (tick % 120 == 0) ++both.ClientAddress.sin_port;
        if (both.AreOpen()) both.Server->Send(Bytes(50), false, both.Now);
        if (tick % 8 == 0 && both.Now - heard < 300'000'000) both.Client.Send(Bytes(50), false, both.Now);
        both.TransmitClient();
        both.TransmitServer();
        if (!std::exchange(both.Client.Received, {}).empty()) heard = both.Now;
    }
    EXPECT_FALSE(both.AreOver());
}

// ngtcp2 0.12 leaks STREAM frames of more than three buffers that are acknowledged after their supposed loss.
TEST(Quic, LateAcknowledgementsLeakNoMemory) {
    size_t before = 0;
    for (int life = 0; life < 2; ++life) { // the first one also allocates what lasts
        before = mallinfo2().uordblks;
        Connections both;
        both.Loss = 10;
        for (int tick = 0; tick < 30'000; ++tick) {
            both.Now += 33'000'000;
            both.Delay = both.Random() % 200 * 1'000'000;
            for (int i = 0; i < 8 && both.AreOpen(); ++i) both.Server->Send(Bytes(10), true, both.Now);
            both.TransmitClient();
            both.TransmitServer();
            both.Client.Received.clear();
        }
        EXPECT_FALSE(both.AreOver());
    }
    EXPECT_LT(mallinfo2().uordblks, before + 10'000);
}

// After the device was suspended, datagrams from before are still in its socket.
TEST(Quic, OldDatagramsDontReviveALostConnection) {
    Connections both;
    while (!both.AreOpen()) {
        both.TransmitClient();
        both.TransmitServer();
    }
    both.Delay = 6'000'000'000;
    both.Server->Send(Bytes(50), false, both.Now);
    both.TransmitServer();
    both.Now += both.Delay;
    both.TransmitServer();
    EXPECT_TRUE(both.Client.IsOver());
}

// With much traffic, lost packets may fill the window of the new address for good. Then the client has to connect
// again.
TEST(Quic, AConnectionThatStallsIsClosed) {
    constexpr QuicTime Tick = 33'000'000;
    for (unsigned seed = 1; seed <= 10; ++seed) {
        Connections both;
        both.Random.seed(seed);
        both.Delay = 12 * Tick;
        QuicTime heard = 0;
        for (int tick = 0; tick < 750 && !both.AreOver(); ++tick) {
            both.Now += Tick;
            both.Loss = tick > 45 && tick < 330 ? 10 : 0;
            if (tick == 240) ++both.ClientAddress.sin_port;
            for (int i = 0; i < 5 && both.AreOpen(); ++i)
                both.Server->Send(Bytes(QuicConnection::MaxUnreliable), false, both.Now);
            if (both.AreOpen()) both.Client.Send(Bytes(90), false, both.Now);
            both.TransmitClient();
            both.TransmitServer();
            if (!std::exchange(both.Client.Received, {}).empty()) heard = both.Now;
        }
        EXPECT_TRUE(both.AreOver() || both.Now - heard < 30 * Tick) << seed;
    }
}
