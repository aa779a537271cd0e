#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "server/accounts/services.h"
#include "server/base/fair_share.h"
#include "server/base/throttled_log.h"
#include "wire/packet.h"
#include "wire/udp.h"

namespace server {

using wire::Bytes;
using wire::UdpDelivery;
using wire::UdpEvent;

// A UDP port on which users speak in packets: a caller shows his key for it and is that user from then on, with one
// connection at a time, from the game in which he signed in last. What the switches ask for happens here, so the rooms
// needn't know of it.
class UserPort {
  public:
    // Whoever takes his mail so slowly that more bytes than these wait for him is sent away. When more comes at once
    // than is heard in one part of so many of the time, the battles go on before the rest.
    UserPort(Services& services, std::string name, int port, size_t mostUnacknowledged, int64_t part);
    virtual ~UserPort() = default;

    int Port() const { return m_endpoint.Port(); }
    void Serve(); // what has come, and what is due
    bool IsHere(int32_t user) const { return m_callers.contains(user); }
    size_t Count() const { return m_callers.size(); }
    std::string AddressOf(int32_t user) const; // empty: he isn't here

    template <class T, class P>
    void Send(int32_t user, T type, const P& packet, UdpDelivery delivery = UdpDelivery::ReliableOrdered) {
        SendNews(user, Encode(type, packet), delivery);
    }
    // What he has won, once nobody can take it from him: not even the end of this program.
    template <class T, class P>
    void SendWon(int32_t user, T type, const P& packet) {
        SendOnceKept(user, Encode(type, packet));
    }
    // The same to many.
    template <class T, class P>
    void SendEach(const std::vector<int32_t>& users, T type, const P& packet) {
        const Bytes message = Encode(type, packet);
        for (int32_t user : users) SendNews(user, message, UdpDelivery::ReliableOrdered);
    }
    // To everybody who is here.
    template <class T, class P>
    void SendAll(T type, const P& packet) {
        std::vector<int32_t> users;
        for (const auto& [user, caller] : m_callers) users.push_back(user);
        SendEach(users, type, packet);
    }
    // To a request of the same type, at once or later.
    template <class T, class P>
    void Answer(int32_t user, T type, const P& packet) {
        SendAnswer(user, Encode(type, packet));
    }
    void Drop(int32_t user);                  // closes his connection, after what was sent
    void DropAfter(int32_t user, int64_t ms); // unless he has a new one by then
    void Cut(int32_t user);                   // without a word
    void Kick(int32_t user, uint8_t reason);
    void EndSignIn(const Token& session); // a connection that came from it

    struct Wire {                                // a bad one, for tests; only unreliable packets get lost
        int32_t Delay = 0, Jitter = 0, Loss = 0; // ms, ms, percent
    };
    void SetWire(int32_t user, Wire wire) { m_wires[user] = wire; }

  protected:
    virtual void OnClosed(int32_t /*user*/) {}
    // DataError: the packet is bad.
    virtual void OnPacket(int32_t user, uint8_t type, wire::PacketReader& fields) = 0;
    virtual Bytes Refusal(uint8_t type, int32_t code) const; // the answer that refuses a request
    template <class T, class P>
    Bytes Encode(T type, const P& packet) {
        m_writer.Reset();
        m_writer.Put(type);
        packet.Serialize(m_writer);
        return m_writer.Data();
    }
    wire::UdpEndpoint::Batch Gather() { return wire::UdpEndpoint::Batch(m_endpoint); }

    Services& m_services;

  private:
    struct Caller {
        int Peer = 0;
        uint32_t Address = 0;
        std::string SignIn = {};               // as his key says,
        int64_t Since = 0;                     // and that, too
        std::map<uint8_t, std::string> Faults; // what a rule does to the answers that he waits for, by type
        int64_t LastIn = 0, LastOut = 0;       // of reliable messages on a bad wire: they keep their order
    };
    struct Late { // what he has said, and hasn't been heard yet
        std::deque<UdpEvent> Events;
        size_t Bytes = 0;
    };
    struct Waiting { // for its time
        int64_t Due;
        int Peer;
        std::function<void()> Run;
        int64_t Change = 0; // that is on the disk first
    };
    void OnHandshake(int peer, const std::string& identity, uint32_t address);
    bool HasRoomFor(uint32_t address) const;
    void OnGone(int peer);
    void Hear(int32_t user, UdpEvent event);
    void HearInTurn(int32_t user, UdpEvent event); // now, or he waits in m_late
    void HearLate();                               // for as long as this turn has time
    void OnReceived(int32_t user, Bytes data);
    void Handle(int32_t user, const Bytes& data);
    void SendNews(int32_t user, Bytes message, UdpDelivery delivery);
    void SendOnceKept(int32_t user, Bytes message);
    void SendAnswer(int32_t user, Bytes message);
    void SendFaulty(int32_t user, Bytes message, const std::string& fault);
    void Push(int32_t user, Bytes message, UdpDelivery delivery);
    void Later(int64_t ms, int peer, std::function<void()> run);
    // When a message may pass on a user's wire: in ms from now; below 0: it is lost.
    int64_t DelayOf(int32_t user, UdpDelivery delivery, int64_t& last);
    int32_t UserOf(int peer) const; // 0: none
    void Forget(std::map<int32_t, Caller>::iterator caller);

    std::string m_name;
    ThrottledLog m_log;
    wire::UdpEndpoint m_endpoint;
    std::map<int32_t, Caller> m_callers;      // by user
    std::unordered_map<int, int32_t> m_users; // by peer
    std::map<int32_t, Late> m_late;           // by user
    FairShare<int32_t> m_turns;               // users, for what is heard late: microseconds
    const int64_t m_part;                     // of all time: one of so many is for hearing
    int64_t m_turnTime = 0;                   // microseconds of it in this turn
    int64_t m_turn = 0;                       // when it has begun
    // Bytes to each user, so that no small question ever brings a flood: far more than a game needs.
    RateLimiter m_sent{16'000'000, 64'000};
    std::map<int32_t, Wire> m_wires;
    std::vector<Waiting> m_waiting;
    wire::PacketWriter m_writer; // keeps its memory
};

} // namespace server
