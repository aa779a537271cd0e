#pragma once
#include <chrono>
#include <cstdint>

namespace server {

// The clock for timeouts and token lifetimes. Tests advance it by Skipped, in ms.
struct ServerClock {
    int64_t Skipped = 0;
    int64_t Now() const { return At(Steady()); } // ms
    int64_t At(int64_t steady) const { return steady / 1000 + Skipped; }
    static int64_t Steady() { // microseconds, not affected by Skipped
        auto now = std::chrono::steady_clock::now().time_since_epoch();
        return std::chrono::duration_cast<std::chrono::microseconds>(now).count();
    }
    static int64_t Unix() { // ms since 1970
        auto now = std::chrono::system_clock::now().time_since_epoch();
        return std::chrono::duration_cast<std::chrono::milliseconds>(now).count();
    }
};

} // namespace server
