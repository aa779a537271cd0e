#pragma once
#include <array>
#include <cstdint>

#include "lockstep/frame/handles.h"

// Checks that the battle's display matches the simulation's frame. Call Look after any rendered frame; the counters
// show how many values were compared.
namespace sim {
class Frame;
}
namespace client {

class DisplayCheck {
  public:
    void Look();

    int Health = 0, Clips = 0, Numbers = 0, Ranks = 0, Times = 0, Scores = 0, Prices = 0, Sides = 0;

  private:
    void CheckOwn();
    void CheckWeapons(sim::Frame& frame);
    void CheckNumbers(sim::Frame& frame);
    void CheckReward(sim::Frame& frame);
    void CheckVersus(sim::Frame& frame);
    void CheckSides(sim::Frame& frame);

    lockstep::EntityHandle m_followed;
    // The values at the last Look. Bars follow slowly, so they are only checked if these are unchanged.
    std::array<int32_t, 6> m_health{};
};

} // namespace client
