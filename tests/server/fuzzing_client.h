#pragma once
#include <cstdint>
#include <random>

#include "lockstep/frame/command.h"
#include "tests/server/raw_client.h"

namespace tests {

// Sends random requests: valid messages with extreme values, damaged ones, impossible results. It reconnects whenever
// the server drops it.
class FuzzingClient {
  public:
    FuzzingClient(server::GameServer& server, uint32_t seed);
    void Step();

    RawClient InBattle, InLobby; // with an account each

  private:
    int32_t RandomNumber(); // mostly a possible value
    std::string RandomText();
    wire::Bytes RandomBytes(size_t maxSize);
    wire::Bytes RandomCommand(); // a valid one, with some random bytes
    template <class M>
    void SendDamaged(M message); // a session message, sometimes damaged
    void SendToBattle();
    void SendToLobby();
    void CallApi();

    std::mt19937 m_random;
    lockstep::CommandFactories m_factories;
};

} // namespace tests
