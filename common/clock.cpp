#include "common/clock.h"

#include <atomic>
#include <chrono>

namespace common::Clock {
namespace {

constexpr int64_t Running = INT64_MIN;
std::atomic<int64_t> g_set{Running};

} // namespace

int32_t TickCount() {
    if (int64_t set = g_set.load(std::memory_order_relaxed); set != Running) return int32_t(set);
    using namespace std::chrono;
    return int32_t(uint32_t(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count()));
}

void Set(int32_t ticks) { g_set = ticks; }
void Reset() { g_set = Running; }

} // namespace common::Clock
