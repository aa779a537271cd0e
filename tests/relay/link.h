#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <random>
#include <span>
#include <vector>

// A simulated network link: messages over datagrams that may be delayed, reordered or lost. Reliable messages are
// retransmitted and arrive once and in order. The time is passed in, so tests don't wait for a clock.
namespace tests {

using Bytes = std::vector<std::byte>;

// One end of a pair. Receive returns false if no datagram is waiting.
class Datagrams {
  public:
    virtual ~Datagrams() = default;
    virtual void Send(std::span<const std::byte> datagram) = 0;
    virtual bool Receive(Bytes& datagram) = 0;
};
using DatagramPair = std::pair<std::unique_ptr<Datagrams>, std::unique_ptr<Datagrams>>;
DatagramPair MakeMemoryPair();
DatagramPair MakeUdpPair(); // two sockets on 127.0.0.1

// Simulated faults of the network. Jitter reorders datagrams.
struct Faults {
    int Delay = 0;  // ms
    int Jitter = 0; // ms, random extra delay
    int Loss = 0;   // percent
};

class Link {
  public:
    using Handler = std::function<void(uint8_t code, std::span<const std::byte> message)>;
    Link(std::unique_ptr<Datagrams> end, Faults faults, uint32_t seed)
        : m_end(std::move(end)), m_faults(faults), m_random(seed) {}

    void Send(uint8_t code, std::span<const std::byte> message, bool reliable);
    // Sends delayed datagrams that are due, and passes received messages to the handler, which may send.
    void Service(int64_t now, const Handler& handler);            // microseconds
    int RoundTripTime() const { return int(m_roundTrip / 1000); } // ms
    bool IsConnected() const { return m_heard >= 0 && m_now - m_heard < 6'000'000; }

    bool IsCut = false; // drops everything in both directions

  private:
    enum class Kind : uint8_t { Plain, Reliable, Acknowledge, Ping, Pong };
    struct Pending {
        Bytes Datagram;
        int64_t Sent; // time of the last transmission, microseconds
    };
    void Put(Kind kind, uint64_t number, uint8_t code, std::span<const std::byte> message);
    void Transmit(Bytes datagram);

    std::unique_ptr<Datagrams> m_end;
    Faults m_faults;
    std::mt19937 m_random;
    // Microseconds. m_heard: when the last datagram arrived; -1: none yet.
    int64_t m_now = 0, m_heard = -1, m_pinged = -1'000'000, m_roundTrip = 50'000;
    std::multimap<int64_t, Bytes> m_inFlight; // delayed datagrams, by the time at which they are sent
    uint64_t m_next = 1;                      // number of the next reliable message
    std::map<uint64_t, Pending> m_unacknowledged;
    uint64_t m_expected = 1;           // number of the reliable message to receive next
    std::map<uint64_t, Bytes> m_early; // reliable messages received out of order
};

} // namespace tests
