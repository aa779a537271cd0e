#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <optional>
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

// A UDP port for packets of signed-in users. Each has one connection at a time: the game that signed in last replaces
// older ones.
class UserPort {
  public:
    // maxUnacknowledged: bytes; a client with more is disconnected. part: handling packets takes at most 1/part of
    // the time, so that battles go on; the rest are queued.
    // intercept: see UdpEndpoint::Options; without it, the port has no thread.
    UserPort(Services& services, std::string name, int port, size_t maxUnacknowledged, int64_t part,
             decltype(wire::UdpEndpoint::Options::Intercept) intercept = {});
    virtual ~UserPort() = default;

    int Port() const { return m_endpoint.Port(); }
    void Serve(); // handles packets, and sends delayed ones
    bool IsConnected(int32_t user) const { return m_callers.contains(user); }
    int PeerOf(int32_t user) const; // the connection's number; 0: not connected
    size_t Count() const { return m_callers.size(); }
    bool HasRoomFor(int32_t user, uint32_t address); // address: in network byte order. Logs refusals

    template <class T, class P>
    void Send(int32_t user, T type, const P& packet, UdpDelivery delivery = UdpDelivery::ReliableOrdered) {
        SendMessage(user, Encode(type, packet), delivery);
    }
    // Sent once the account's change is on the disk.
    template <class T, class P>
    void SendReward(int32_t user, T type, const P& packet) {
        SendAfterCommit(user, Encode(type, packet));
    }
    template <class T, class P>
    void SendEach(const std::vector<int32_t>& users, T type, const P& packet) {
        const Bytes message = Encode(type, packet);
        for (int32_t user : users) SendMessage(user, message, UdpDelivery::ReliableOrdered);
    }
    // To all connected users.
    template <class T, class P>
    void SendAll(T type, const P& packet) {
        std::vector<int32_t> users;
        for (const auto& [user, caller] : m_callers) users.push_back(user);
        SendEach(users, type, packet);
    }
    // The response to a request of the same type.
    template <class T, class P>
    void Answer(int32_t user, T type, const P& packet) {
        SendAnswer(user, Encode(type, packet));
    }
    void Drop(int32_t user);                  // closes the connection after all reliable messages
    void DropAfter(int32_t user, int64_t ms); // unless the user has a new connection by then
    void Cut(int32_t user);                   // without notifying the client
    void Kick(int32_t user, uint8_t reason);
    void EndSignIn(const Token& session); // closes the connection that uses its access token

    struct SimulatedLink {                       // for tests; Loss: of unreliable packets
        int32_t Delay = 0, Jitter = 0, Loss = 0; // ms, ms, percent
    };
    void SimulateLink(int32_t user, SimulatedLink link) { m_links[user] = link; }

  protected:
    virtual void OnClosed(int32_t /*user*/) {}
    // DataError: malformed packet.
    virtual void OnPacket(int32_t user, uint8_t type, wire::PacketReader& fields) = 0;
    virtual Bytes Refusal(uint8_t type, int32_t code) const; // a response with an error code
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
        std::string SignIn = {};             // Token::SignIn of the access token
        int64_t Since = 0;                   // Token::Since of the access token
        std::map<uint8_t, FaultRule> Faults; // for the responses to pending requests, by type
        int64_t LastIn = 0, LastOut = 0;     // ms; due times of the latest delayed reliable messages, to keep the order
    };
    struct QueuedEvents { // received, not handled yet
        std::deque<UdpEvent> Events;
        size_t Bytes = 0;
    };
    struct Waiting { // to be sent or handled later
        int64_t Due; // microseconds
        int Peer;
        std::function<void()> Run;
        int64_t Change = 0; // account change that must be on the disk first
    };
    bool MayTakeMore(uint32_t address) const; // whether the address is below its limit of places
    void OnHandshake(int peer, const std::string& identity, uint32_t address);
    void OnDisconnected(int peer);
    void OnEvent(int32_t user, UdpEvent event);
    void HandleOrQueue(int32_t user, UdpEvent event);
    void HandleQueued(); // until m_turnTime is used up
    void OnReceived(int32_t user, Bytes data);
    void Handle(int32_t user, const Bytes& data);
    void SendMessage(int32_t user, Bytes message, UdpDelivery delivery);
    void SendAfterCommit(int32_t user, Bytes message);
    void SendAnswer(int32_t user, Bytes message);
    void Push(int32_t user, Bytes message, UdpDelivery delivery);
    void Later(int64_t ms, int peer, std::function<void()> run);
    int32_t UserOf(int peer) const; // 0: none
    void RemoveCaller(std::map<int32_t, Caller>::iterator caller);

    // For tests (user_port_faults.cpp).
    std::optional<FaultRule> FaultOf(int32_t user, const Bytes& message);
    void HandleFaulty(int32_t user, const Bytes& data, const FaultRule& rule);
    void SendFaulty(int32_t user, Bytes message, UdpDelivery delivery, const FaultRule& rule);
    // Simulated delay of a message in ms; below 0: it is lost.
    int64_t DelayOf(int32_t user, UdpDelivery delivery, int64_t& last);

    std::string m_name;
    ThrottledLog m_log;
    wire::UdpEndpoint m_endpoint;
    std::map<int32_t, Caller> m_callers; // by user
    // Addresses that have taken a place, by user. Players keep theirs while they are connected or may return to their
    // battle, also from another address, which counts from then on if it may have one more.
    std::map<int32_t, uint32_t> m_places;
    std::unordered_map<int, int32_t> m_users; // by peer
    std::map<int32_t, QueuedEvents> m_queued; // by user
    FairShare<int32_t> m_turns;               // users by handling time in microseconds, for m_queued
    const int64_t m_part;                     // handling packets takes at most 1/m_part of the time
    int64_t m_turnTime = 0;                   // microseconds for handling packets in this call of Serve
    int64_t m_turn = 0;                       // start of this call of Serve
    // Bytes to each user, far more than a game needs: small requests must not cause a flood of responses.
    RateLimiter m_sent{16'000'000, 64'000};
    std::map<int32_t, SimulatedLink> m_links;
    std::vector<Waiting> m_waiting;
    wire::PacketWriter m_writer; // reused for its memory
};

} // namespace server
