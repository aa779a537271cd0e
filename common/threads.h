#pragma once

// The index of the calling thread among those that work in parallel: 0 on the main and simulation threads (and all
// others without an index), 1 to 3 on a session's workers. Selects per-thread pools and scratch memory.
namespace common {

constexpr int MaxThreads = 4;

inline constinit thread_local int t_threadIndex = 0;

inline int ThreadIndex() { return t_threadIndex; }
inline void SetThreadIndex(int index) { t_threadIndex = index; }

} // namespace common
