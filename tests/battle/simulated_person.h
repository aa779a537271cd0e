#pragma once
#include <deque>
#include <random>

#include "tools/battle/local_battle.h"

namespace tests {

// A crude player: sees what was there a moment ago, walks to and fro and reloads.
class SimulatedPerson {
  public:
    struct Skill {
        size_t Reaction = 9;      // ticks
        double Error = 6;         // degrees that it aims off, one standard deviation
        bool Leads = false;       // aims where the foe should be by now
        bool UsesAbility = false; // on a foe in reach; what helps the hero itself, when hurt
    };
    SimulatedPerson(uint32_t seed, Skill skill) : m_skill(skill), m_random(seed) {}

    // What the player does against a foe in the next tick.
    void Fight(tools::LocalBattle& battle, sim::TickInputs& inputs, int player, sim::EntityHandle foe, bool seesFoe);

  private:
    struct Sight {
        double X, Z;
        bool Is;
    };
    const Skill m_skill;
    std::mt19937 m_random;
    std::deque<Sight> m_seen;
    double m_x = 0, m_z = 0; // where it believes the foe to be
    double m_error = 0, m_side = 1;
    int m_aimed = 0, m_turned = 0; // ticks until it aims and turns anew
};

sim::FixedVector2 DirectionOf(double radians);

} // namespace tests
