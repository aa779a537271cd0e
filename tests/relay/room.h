#pragma once
#include <memory>
#include <string>
#include <vector>

#include "lockstep/session/network.h"
#include "lockstep/session/relay.h"
#include "tests/relay/link.h"

// A relay with its peers in one process, over memory or over UDP, and the clock they all live by.
namespace tests {

class RelayRoom {
  public:
    enum class Wire { Memory, Udp };
    explicit RelayRoom(lockstep::RelayOptions options = {}, Wire wire = Wire::Memory);
    ~RelayRoom();

    // A new connection of a user. Faults work in both directions.
    std::unique_ptr<lockstep::SessionCommunicator> Connect(std::string user, Faults faults = {});
    // Cuts or mends the newest connection of a user.
    void SetCut(const std::string& user, bool isCut);
    // The user's session goes on over a new connection.
    void Reconnect(const std::string& user, Faults faults = {});
    // Moves time and lets the relay work; peers are advanced by whoever has them.
    void Advance(int64_t microseconds);
    // Every message from peer to relay or back may be changed before it is delivered; it is dropped for false.
    std::function<bool(const std::string& user, bool toRelay, uint8_t code, Bytes& message)> Meddle;

    lockstep::SessionRelay Relay;
    int64_t Now = 0; // microseconds

  private:
    struct Connection;
    class Communicator;
    std::shared_ptr<Connection> MakeConnection(std::string user, Faults faults);
    std::shared_ptr<Connection> NewestOf(const std::string& user) const;
    Wire m_wire;
    std::vector<std::shared_ptr<Connection>> m_connections; // by the relay's number
};

} // namespace tests
