#pragma once
#include <cstdint>

namespace tools {

// How often this thread has asked for memory so far. Counting costs next to nothing.
uint64_t AllocationsOfThisThread();

} // namespace tools
