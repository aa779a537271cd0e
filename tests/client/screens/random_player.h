#pragma once
#include <cstdint>
#include <random>

namespace client {

// Somebody in a battle who never sits still: he walks, shoots and throws by fingers on the glass, opens the bag, the
// map, the settings and the emotes, taps anywhere, watches others once he is out, and gives up if he is to.
//     if (++frame % 10 == 0) player.Act();
class RestlessPlayer {
  public:
    explicit RestlessPlayer(uint32_t seed) : m_random(seed) {}
    void Act();
    void GiveUp(); // by the settings; call it until the battle is over for him
    void Leave();  // by the buttons that lead to the lobby

  private:
    int Any(int count) { return int(m_random() % uint32_t(count)); }
    void OpenSomething();
    static void LetGo(); // all fingers
    std::mt19937 m_random;
};

} // namespace client
