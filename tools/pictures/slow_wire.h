#pragma once
#include <deque>
#include <memory>
#include <vector>

#include "lockstep/session/network.h"
#include "lockstep/session/relay.h"

// A server's relay in the game's own process, behind a wire on which everything takes its time. As long as this lives,
// offline battles run over it: their pictures show what players see online.
namespace tools {

class SlowWire {
  public:
    explicit SlowWire(int roundTrip); // ms
    ~SlowWire();

  private:
    struct Message {
        int64_t Due; // microseconds
        uint8_t Code;
        std::vector<std::byte> Bytes;
    };
    class Communicator;
    void Advance(double seconds);
    void Put(std::deque<Message>& way, uint8_t code, std::span<const std::byte> message);
    template <class Fn>
    void Take(std::deque<Message>& way, const Fn& call);

    std::unique_ptr<lockstep::SessionRelay> m_relay; // of the battle that runs
    std::deque<Message> m_toRelay, m_toPlayer;
    int64_t m_now = 0;
    int m_roundTrip;
    int m_connection = 0;
};

} // namespace tools
