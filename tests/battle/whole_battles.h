#pragma once
#include <functional>
#include <string>
#include <vector>

#include "tools/battle/local_battle.h"

// Many whole battles, and how they went.
namespace tests {

struct Figures {
    std::vector<double> Seconds, Lives;              // of battles, and of everybody until he dies
    std::vector<double> AtFirstMove, AfterFirstMove; // parts of all alive when the circle begins to move, and stops
    std::vector<double> Places;                      // of the first player
    std::vector<double> OwnPoints, OthersPoints;     // of his side and the other, where there are two
    int Wins = 0;                                    // his
    int Deaths = 0, ByFriends = 0;

    void Add(const Figures& other);
    double AmongTheFirst(int place) const; // how often he is
};
double Middle(std::vector<double> values);

struct Kind {
    const char* Mode = "battle";
    int Players = 21, Team = 1;
    std::vector<int> Levels = {5}; // of bots, dealt to the teams in turn
    bool HasBeginner = false;      // the first player is one, instead of a bot
};
Figures PlayOne(int seed, const Kind& kind);
Figures Sum(int count, const std::function<Figures(int)>& play); // of seeds from 1 on, several at once if JOBS says so
Figures PlayMany(int count, const Kind& kind);

} // namespace tests
