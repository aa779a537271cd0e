#pragma once
#include <deque>
#include <optional>
#include <random>

#include "tools/battle/local_battle.h"

namespace tests {

// A crude player: sees what was there a moment ago, walks to and fro and reloads.
class SimulatedPerson {
  public:
    struct Skill {
        size_t Reaction = 9;      // ticks
        double Error = 6;         // degrees that it aims off, one standard deviation
        bool UsesAbility = false; // on a foe in reach; what helps the hero itself, when hurt
    };
    struct Hands { // in the next tick
        sim::Input Sticks;
        bool Reloads = false;
        std::optional<lockstep::FixedVector2> Casts; // where to
    };
    SimulatedPerson(uint32_t seed, Skill skill) : m_skill(skill), m_random(seed) {}
    Hands Play(sim::Frame& frame, sim::EntityHandle self, sim::EntityHandle foe, bool seesFoe);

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

// One against one in the small hall, both in sight of each other. The battle is built once; each duel
// begins from a copy of its frame.
class Duels {
  public:
    struct Options {
        std::vector<int> Levels = {5};            // of both bots
        enum { Bot, Person, Target } First = Bot; // a target stands still
        SimulatedPerson::Skill Skill = {};
        std::vector<int32_t> Weapons = {}; // of each; none: the pistol that they bring
        std::vector<int> Heroes = {1003, 1003};
        int Nearest = 8, Farthest = 12; // how far apart they begin
        int Begin = 600;                // ticks into the fight
    };
    struct Result {
        int Winner;     // -1: nobody, within a minute
        double First;   // seconds until the first harm
        double Seconds; // from then on
    };
    explicit Duels(const Options& options);
    Result Fight(uint32_t seed);

    // Of many duels.
    struct Sum {
        double Won = 0;             // share of the first player
        double Median = 0;          // seconds
        double Short = 0, Long = 0; // seconds of the quickest and longest tenth
    };
    Sum Many(int count);

  private:
    void Place(std::mt19937& random);
    bool IsFree(lockstep::FixedVector3 place, lockstep::FixedNum radius);
    bool IsInSight();

    Options m_options;
    tools::LocalBattle m_battle;
    std::unique_ptr<sim::Frame> m_start;
    sim::EntityHandle m_fighters[2];
    int m_walls; // layers that stop shots
};

} // namespace tests
