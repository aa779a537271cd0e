#pragma once
#include "tests/battle/simulated_person.h"

namespace tests {

// Duels in the hall of the map Drill, which begin with both players in sight of each other. The battle is created once;
// each duel starts from a copy of its frame.
class Duels {
  public:
    struct Options {
        std::vector<int> Levels = {5};                    // of the bots
        enum { Bot, Person, Target, People } First = Bot; // Target: stands still; People: both are simulated people
        SimulatedPerson::Skill Skill = {};
        std::vector<int32_t> Weapons = {}; // one each; empty: the default pistol
        std::vector<int> Heroes = {1003, 1003};
        int Nearest = 8, Farthest = 12; // distance at the start
        int Begin = 600;                // ticks after the start of the fight
    };
    struct Result {
        int Winner;     // -1: none within a minute
        double First;   // seconds until the first damage
        double Seconds; // from the first damage to the end
    };
    explicit Duels(const Options& options);
    Result Fight(uint32_t seed);

    // Results of many duels.
    struct Sum {
        double Won = 0;             // fraction won by the first player
        double Median = 0;          // seconds
        double Short = 0, Long = 0; // 10th and 90th percentile, in seconds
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
