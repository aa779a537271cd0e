#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "common/log.h"

// Where the game's log ends: at the error output and, for the testers' viewer, among the last lines. Callable from any
// thread.
namespace client::Console {

struct Line {
    common::SimLog::Level Level = common::SimLog::Level::Info;
    std::string Text;
};

void Write(common::SimLog::Level level, std::string_view text);
int64_t Count();                      // of all lines so far
std::vector<Line> Last(size_t count); // the oldest first; no more than are kept

} // namespace client::Console
