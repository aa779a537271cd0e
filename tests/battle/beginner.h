#pragma once
#include <optional>

#include "tests/battle/simulated_person.h"

namespace tests {

// Somebody who plays for the first time, as a battle's first player: he notices a foe late and aims badly, walks to
// guns and boxes and then into the circle, and knows neither his healing bottle nor his ability.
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
    int m_seenAt = -1000;
    std::optional<SimulatedPerson> m_hands; // for each foe anew
};

} // namespace tests
