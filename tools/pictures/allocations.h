#pragma once
#include <cstdint>

namespace tools {

// Number of memory allocations by this thread so far (0 with the address sanitizer).
uint64_t AllocationsOfThisThread();

} // namespace tools
