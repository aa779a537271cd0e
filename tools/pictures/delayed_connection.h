#pragma once
#include <deque>
#include <memory>
#include <vector>

#include "lockstep/session/network.h"
#include "lockstep/session/relay.h"

// Simulates network latency: while it exists, offline battles run through a relay in this process, with a delay in both
// directions.
namespace tools {

class DelayedConnection {
  public:
    explicit DelayedConnection(int roundTrip); // round-trip time, ms
    ~DelayedConnection();

  private:
    struct Message {
        int64_t Due; // time of delivery, microseconds
        uint8_t Code;
        std::vector<std::byte> Bytes;
    };
    class Communicator;
    void Advance(double seconds);
    void Put(std::deque<Message>& queue, uint8_t code, std::span<const std::byte> message);
    template <class Fn>
    void Take(std::deque<Message>& queue, const Fn& call);

    std::unique_ptr<lockstep::SessionRelay> m_relay; // of the current battle
    std::deque<Message> m_toRelay, m_toPlayer;
    int64_t m_now = 0; // microseconds
    int m_roundTrip;   // ms
    int m_connection = 0;
};

} // namespace tools
