#pragma once
#include <functional>
#include <string>
#include <vector>

#include "tools/battle/local_battle.h"

// Plays whole battles, and collects statistics.
namespace tests {

struct Figures {
    std::vector<double> Seconds, Lives;              // length of each battle, and of each life until a death
    std::vector<double> AtFirstMove, AfterFirstMove; // fraction alive when the circle first begins to move, and stops
    std::vector<double> Places;                      // final places of the first player
    // Points of the first player's side and the other one, in modes with two sides.
    std::vector<double> OwnPoints, OthersPoints;
    int Wins = 0; // of the first player
    int Deaths = 0, ByFriends = 0;

    void Add(const Figures& other);
    // Fraction of battles in which the first player reached this place or a better one.
    double AmongTheFirst(int place) const;
};
double Middle(std::vector<double> values);

struct Kind {
    const char* Mode = "battle";
    int Players = 21, Team = 1;
    std::vector<int> Levels = {5}; // of the bots, assigned to the teams in turn
    bool HasBeginner = false;      // simulates a beginner as the first player
};
Figures PlayOne(int seed, const Kind& kind);
// Plays with the seeds 1 to count. The environment variable JOBS sets the number of threads.
Figures Sum(int count, const std::function<Figures(int)>& play);
Figures PlayMany(int count, const Kind& kind);

} // namespace tests
