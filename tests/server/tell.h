#pragma once
#include <cstdarg>
#include <cstdio>

namespace tests {

// A line for whoever started this program: see OnlinePlayer.
__attribute__((format(printf, 1, 2))) inline void Tell(const char* text, ...) {
    std::va_list list;
    va_start(list, text);
    std::vprintf(text, list);
    va_end(list);
    std::printf("\n");
    std::fflush(stdout);
}

} // namespace tests
