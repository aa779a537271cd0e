#include "wire/battle_score.h"

#include <algorithm>

namespace wire {

std::pair<int32_t, int32_t> ModelBattleData::Score(int32_t mastery, int32_t kills, int32_t time, int32_t rank) const {
    constexpr float TicksPerSecond = 30;
    if (rankScore.empty()) return {0, 0};
    int32_t score = rank >= 1 && rank <= int32_t(rankScore.size()) ? rankScore[size_t(rank - 1)] : 0;
    score += int32_t(killFactor * float(kills));
    score += int32_t(timeFactor * float(time) / TicksPerSecond);
    const auto band = std::ranges::find_if(masteryList, [score](const auto& each) { return each.maxScore >= score; });
    const int32_t change = band == masteryList.end() ? 0 : band->value;
    return {score, mastery <= minMasteryValue ? std::max(change, 0) : change};
}

} // namespace wire
