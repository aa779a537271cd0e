#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "common/log.h"

// Output of the game's log: writes each line to stderr and keeps the latest ones for the testers' log viewer.
// Thread-safe.
namespace client::Console {

struct Line {
    common::SimLog::Level Level = common::SimLog::Level::Info;
    std::string Text;
};

void Write(common::SimLog::Level level, std::string_view text);
int64_t Count();                      // lines written so far
std::vector<Line> Last(size_t count); // oldest first; limited to the lines kept

} // namespace client::Console
