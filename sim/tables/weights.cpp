#include "sim/tables/weights.h"

#include <algorithm>
#include <mutex>
#include <set>

#include "common/log.h"
#include "sim/tables/arguments.h"

namespace sim {

void LogNothingToDraw(std::string_view who) {
    static std::mutex lock;
    static std::set<std::string, std::less<>> told;
    std::lock_guard guard(lock);
    if (told.emplace(who).second) common::SimLog::Error("{0}: the weights leave nothing to draw", who);
}

std::vector<int32_t> ParseBarred(std::string text) {
    std::replace(text.begin(), text.end(), '|', ',');
    return CombatUtils::ParseIntArguments(text);
}

} // namespace sim
