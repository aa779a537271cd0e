#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "tools/battle/local_battle.h"

namespace tools {

// How a battle went and what it cost.
struct BattleReport {
    int Ticks = 0;
    double Seconds = 0;
    int64_t Errors = 0;              // in the log
    std::vector<double> TickSeconds; // of the fight, without the waiting

    std::string ToJson(LocalBattle& battle, const BattleOptions& options) const;
    void Print(LocalBattle& battle) const; // the ranking, for a person
};

} // namespace tools
