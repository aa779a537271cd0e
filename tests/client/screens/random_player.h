#pragma once
#include <cstdint>
#include <random>

namespace client {

// A player who acts at random in battles (monkey test): moves, shoots and throws by touch, opens the backpack, the map,
// the settings and the emotes, taps anywhere, watches others after death, and surrenders on request.
//     if (++frame % 10 == 0) player.Act();
class RandomPlayer {
  public:
    explicit RandomPlayer(uint32_t seed) : m_random(seed) {}
    void Act();
    void GiveUp();       // through the settings; call it until the battle is over for the player
    void Leave();        // by the buttons that lead to the lobby
    static void LetGo(); // releases all touches

  private:
    int Any(int count) { return int(m_random() % uint32_t(count)); }
    void OpenSomething();
    std::mt19937 m_random;
};

} // namespace client
