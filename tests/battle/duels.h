#pragma once
#include "tests/battle/simulated_person.h"

namespace tests {

// One against one in the small hall, both in sight of each other. The battle is built once; each duel
// begins from a copy of its frame.
class Duels {
  public:
    struct Options {
        std::vector<int> Levels = {5};                    // of both bots
        enum { Bot, Person, Target, People } First = Bot; // a target stands still; people: both are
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
