#pragma once
#include <cstdint>
#include <random>

#include "lockstep/frame/command.h"
#include "tests/server/stranger.h"

namespace tests {

// Sends anything: sound messages with wild figures, damaged ones, results and requests that can't be. He comes back
// whenever the server has had enough of him.
class Rascal {
  public:
    Rascal(server::GameServer& server, uint32_t seed);
    void Act();

    Stranger InBattle, Elsewhere; // he has two accounts

  private:
    int32_t Number(); // mostly one that could be
    std::string Text();
    wire::Bytes Some(size_t most);
    wire::Bytes Command(); // a real one, with some wild fields
    template <class M>
    void Say(M message);
    void SpeakInBattle();
    void SpeakInTeams();
    void AskServer();

    std::mt19937 m_random;
    lockstep::CommandFactories m_factories;
};

} // namespace tests
