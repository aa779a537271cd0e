#pragma once
#include <atomic>
#include <string>
#include <string_view>

// Named, nested time scopes. Off, a scope costs one test of a flag; on, each thread records its own tree.
namespace common {

namespace SimProfiler {
extern std::atomic<bool> On;
void Begin(std::string_view name); // the text must outlive the profiler: use literals
void End();
// One line per scope, all threads together: calls, total and own microseconds; most own time first.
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
