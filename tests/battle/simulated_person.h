#pragma once
#include <deque>
#include <random>

#include "tools/battle/local_battle.h"

namespace tests {

// A simple simulated player who reacts with a delay, moves from side to side, and reloads.
class SimulatedPerson {
  public:
    struct Skill {
        size_t Reaction = 9;      // ticks
        double Error = 6;         // standard deviation of the aim, in degrees
        bool Leads = false;       // aims ahead of moving enemies
        bool UsesAbility = false; // directional ones on an enemy in range, others when hurt
    };
    SimulatedPerson(uint32_t seed, Skill skill) : m_skill(skill), m_random(seed) {}

    // Sets the player's input for the next tick in a fight against an enemy.
    void Fight(tools::LocalBattle& battle, sim::TickInputs& inputs, int player, sim::EntityHandle foe, bool seesFoe);

  private:
    struct Sight {
        double X, Z;
        bool Is;
    };
    const Skill m_skill;
    std::mt19937 m_random;
    std::deque<Sight> m_seen;
    double m_x = 0, m_z = 0; // believed position of the enemy
    double m_error = 0, m_side = 1;
    int m_aimed = 0, m_turned = 0; // ticks until the aim and the direction of movement change
};

sim::FixedVector2 DirectionOf(double radians);

} // namespace tests
