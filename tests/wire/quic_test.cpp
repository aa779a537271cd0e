#include "wire/quic.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <random>

using namespace wire;

// What the packets of one who holds a key say instead of what they should.
static struct {
    std::minstd_rand Random;
    bool IsWriting = false;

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
        if (type == 0x18) std::sort(out.rbegin(), out.rend() - 1); // IDs are retired up to their own number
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

// In the place of the library's own.
extern "C" int ngtcp2_crypto_encrypt_cb(uint8_t* out, const ngtcp2_crypto_aead* aead,
                                        const ngtcp2_crypto_aead_ctx* context, const uint8_t* text, size_t size,
                                        const uint8_t* nonce, size_t nonceSize, const uint8_t* head, size_t headSize) {
    Bytes other(size);
    const bool isHandshake = head[0] & 0x80;
    if (g_rogue.IsWriting && !isHandshake && g_rogue.Draw(3) == 0) {
        g_rogue.Fill(other);
        text = reinterpret_cast<const uint8_t*>(other.data());
    }
    return ngtcp2_crypto_encrypt(out, aead, context, text, size, nonce, nonceSize, head, headSize) == 0
               ? 0
               : NGTCP2_ERR_CALLBACK_FAILURE;
}

// The library ends the process where it holds something for impossible.
TEST(Quic, NobodyEndsTheServer) {
    const PresharedKey key("key");
    QuicPort port([&](auto&) { return key.Secret; });
    sockaddr_in address{.sin_family = AF_INET, .sin_port = 1, .sin_addr = {}, .sin_zero = {}};
    const sockaddr_in to = address;
    int opened = 0;
    for (QuicTime life = 1; life <= 500; ++life) {
        QuicTime now = life * 1'000'000'000'000;
        g_rogue.Random.seed(unsigned(life));
        QuicConnection client(to, key, now);
        std::unique_ptr<QuicConnection> server;
        for (int turn = 0; turn < 100 && !client.IsOver() && !(server && server->IsOver()); ++turn) {
            now += g_rogue.Draw(40) * 1'000'000;
            g_rogue.IsWriting = server && server->IsOpen() && turn > 10;
            if (g_rogue.IsWriting && g_rogue.Draw(5) == 0) address.sin_port = g_rogue.Draw(3); // he goes to and fro
            if (client.IsOpen()) client.Send(Bytes(500), false);
            client.Transmit(now, [&](auto&, Datagram call) {
                if (!server)
                    server = std::make_unique<QuicConnection>(port, address, call, now);
                else
                    server->Receive(address, call, now);
            });
            g_rogue.IsWriting = false;
            if (!server) continue;
            if (server->IsOpen()) server->Send(Bytes(100), false), server->Send(Bytes(100), true);
            server->Transmit(now, [&](auto&, Datagram datagram) { client.Receive(to, datagram, now); });
        }
        opened += server && server->IsOpen();
        if (server) server->Close(0, now, [](auto&, auto) {});
    }
    EXPECT_EQ(opened, 500);
    EXPECT_TRUE(port.ById.empty());
}
