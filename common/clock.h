#pragma once
#include <cstdint>

// The millisecond count that leases and timeouts are measured with. It is signed and wraps after 24.9 days, so two
// readings are compared by their difference only. Nothing that a tick computes may read it.
namespace common::Clock {

int32_t TickCount();

// For tests: the count stands at `ticks` until Reset. Seen by every thread.
void Set(int32_t ticks);
void Reset();

} // namespace common::Clock
