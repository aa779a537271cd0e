#pragma once
#include <cstdint>

// The millisecond counter for leases and timeouts. It is signed and wraps after 24.9 days, so compare two readings by
// their difference only. The simulation must not read it.
namespace common::Clock {

int32_t TickCount();

// For tests: stops the counter at `ticks`, for all threads, until Reset.
void Set(int32_t ticks);
void Reset();

} // namespace common::Clock
