#pragma once
#include <memory>
#include <string>
#include <vector>

#include "lockstep/frame/frame.h"
#include "lockstep/session/network.h"
#include "lockstep/session/relay.h"
#include "tests/relay/link.h"

// A relay and connections of its peers in one process, over memory or UDP, with a simulated clock.
namespace tests {

class RelayRoom {
  public:
    enum class Wire { Memory, Udp };
    explicit RelayRoom(lockstep::RelayOptions options = {}, Wire wire = Wire::Memory);
    ~RelayRoom();

    // Creates a connection for a user. Faults apply in both directions.
    std::unique_ptr<lockstep::SessionCommunicator> Connect(std::string user, Faults faults = {});
    // Interrupts or restores the newest connection of a user.
    void SetCut(const std::string& user, bool isCut);
    // Replaces the user's connection; the session continues.
    void Reconnect(const std::string& user, Faults faults = {});
    // Advances the clock and the relay. The tests update the peers themselves.
    void Advance(int64_t microseconds);
    // From now on this frame follows the session, and gives the relay checksums and snapshots, as on a server.
    void Follow(std::unique_ptr<lockstep::FrameSharedContext> context, std::unique_ptr<lockstep::FrameCore> frame);
    // Called for every message in both directions; may change it. False drops it.
    std::function<bool(const std::string& user, bool toRelay, uint8_t code, Bytes& message)> Intercept;

    lockstep::SessionRelay Relay;
    int64_t Now = 0;   // microseconds
    int HostDelay = 0; // ticks by which the followed frame is late, as on an overloaded server

  private:
    struct Connection;
    class Communicator;
    std::shared_ptr<Connection> MakeConnection(std::string user, Faults faults);
    std::shared_ptr<Connection> NewestOf(const std::string& user) const;
    Wire m_wire;
    std::unique_ptr<lockstep::FrameSharedContext> m_context;
    std::unique_ptr<lockstep::FrameCore> m_frame;           // null: the relay knows only the inputs
    std::vector<std::shared_ptr<Connection>> m_connections; // by connection number in the relay
};

} // namespace tests
