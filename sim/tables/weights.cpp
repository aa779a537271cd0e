#include "sim/tables/weights.h"

#include <mutex>
#include <set>

#include "common/log.h"

namespace sim {

void LogNothingToDraw(std::string_view who) {
    static std::mutex lock;
    static std::set<std::string, std::less<>> told;
    std::lock_guard guard(lock);
    if (told.emplace(who).second) common::SimLog::Error("{0}: nothing to draw, all weights are 0", who);
}

} // namespace sim
