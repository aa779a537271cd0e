#pragma once

// Which of the few threads that may work side by side is calling: 0 on the main and the simulation thread (and on every
// thread that never said otherwise), 1 to 3 on the workers of a session. Pools and scratch memory are kept by it.
namespace common {

constexpr int MaxThreads = 4;

inline constinit thread_local int t_threadIndex = 0;

inline int ThreadIndex() { return t_threadIndex; }
inline void SetThreadIndex(int index) { t_threadIndex = index; }

} // namespace common
