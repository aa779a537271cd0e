#pragma once
#include <array>
#include <cstdint>

#include "lockstep/frame/handles.h"

// Compares what stands in the battle's display with what the frame says. Look after a frame, as often as you like; the
// numbers tell how much there was to compare.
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
    std::array<int32_t, 6> m_health{}; // at the last look: bars follow it slowly
};

} // namespace client
