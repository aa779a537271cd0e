#pragma once
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "common/record.h"

// The score of a battle and the change of mastery, computed alike by the server, which pays the rewards, and by the
// client's result screen.
namespace wire {

struct ModelBattleMasteryData {
    int32_t maxScore = 0, value = 0;
    RECORD(ModelBattleMasteryData, 0, maxScore, value)
};
struct ModelBattleData {
    std::string notes;
    int32_t id = 0; // of the mode
    float killFactor = 0;
    float timeFactor = 0;                            // per second
    std::vector<int32_t> rankScore;                  // from rank 1 on
    int32_t minMasteryValue = 0;                     // players with this mastery or less lose none
    std::vector<ModelBattleMasteryData> masteryList; // by score, ascending
    RECORD(ModelBattleData, 0, notes, id, killFactor, timeFactor, rankScore, minMasteryValue, masteryList)
    bool IsNull() const { return id == 0; }

    // Score and change of mastery. Time in ticks; rank 1 is the best.
    std::pair<int32_t, int32_t> Score(int32_t mastery, int32_t kills, int32_t time, int32_t rank) const;
};

} // namespace wire
