#pragma once
#include <optional>

#include "tests/battle/simulated_person.h"

namespace tests {

// Simulates a beginner as a battle's first player: they notice enemies late and aim badly, walk to guns and boxes and
// then into the circle, and use neither the healing bottle nor the ability.
class Beginner {
  public:
    Beginner(tools::LocalBattle& battle, uint32_t seed);

  private:
    void Act(sim::TickInputs& inputs);
    void Walk(sim::TickInputs& inputs);
    sim::EntityHandle NearestInSight() const;
    sim::FixedVector3 Goal() const;

    tools::LocalBattle& m_battle;
    sim::Frame& m_frame;
    const uint32_t m_seed;
    sim::EntityHandle m_self, m_foe;
    int m_seenAt = -1000;                   // last tick with an enemy in sight
    std::optional<SimulatedPerson> m_hands; // created anew for each enemy
};

} // namespace tests
