#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "tools/battle/local_battle.h"

namespace tools {

// Results and timing of a battle.
struct BattleReport {
    int Ticks = 0;
    double Seconds = 0;
    int64_t Errors = 0;              // logged
    std::vector<double> TickSeconds; // of each tick while the battle runs, without matching and waiting

    std::string ToJson(LocalBattle& battle, const BattleOptions& options) const;
    void Print(LocalBattle& battle) const; // the ranking as a table
};

} // namespace tools
