#pragma once
#include <atomic>
#include <string>
#include <string_view>

// A profiler with named, nested scopes. Each thread records its own call tree. While it is off, a scope only tests a
// flag.
namespace common {

namespace SimProfiler {
extern std::atomic<bool> On;
void Begin(std::string_view name); // use string literals: the text isn't copied
void End();
// One line per scope, summed over all threads: calls, total and own microseconds, sorted by own time.
std::string Report();
void Reset();
} // namespace SimProfiler

class ProfilerScope {
  public:
    explicit ProfilerScope(std::string_view name) : m_on(SimProfiler::On.load(std::memory_order_relaxed)) {
        if (m_on) [[unlikely]]
            SimProfiler::Begin(name);
    }
    ~ProfilerScope() {
        if (m_on) [[unlikely]]
            SimProfiler::End();
    }
    ProfilerScope(const ProfilerScope&) = delete;
    ProfilerScope& operator=(const ProfilerScope&) = delete;

  private:
    bool m_on;
};

} // namespace common
