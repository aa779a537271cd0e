#pragma once
#include <cstdarg>
#include <cstdio>

namespace tests {

// Prints a line for the parent process, see OnlinePlayer.
__attribute__((format(printf, 1, 2))) inline void PrintLine(const char* text, ...) {
    std::va_list list;
    va_start(list, text);
    std::vprintf(text, list);
    va_end(list);
    std::printf("\n");
    std::fflush(stdout);
}

} // namespace tests
