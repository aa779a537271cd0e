#pragma once
#include <cstdint>
#include <mutex>
#include <string_view>
#include <utility>

#include "common/log.h"
#include "tools/server/base/clock.h"

namespace tools {

// What the log says of strangers' nonsense: some lines a minute, and then how many more it could have said. Else they
// would fill the disk with it.
class Complaints {
  public:
    template <class... Args>
    void Add(std::string_view text, const Args&... args) {
        int64_t before = 0;
        if (!Take(&before)) return;
        if (before > 0) common::SimLog::Warn("{0} more like the following aren't listed.", before);
        common::SimLog::Warn(text, args...);
    }

  private:
    static constexpr int64_t Minute = 60'000'000; // microseconds
    static constexpr int Most = 20;
    bool Take(int64_t* before) {
        std::lock_guard lock(m_lock);
        const int64_t now = ServerClock::Steady();
        if (m_since == 0 || now - m_since > Minute) m_since = now, m_count = 0;
        if (++m_count > Most) return ++m_unlisted, false;
        *before = std::exchange(m_unlisted, 0);
        return true;
    }
    std::mutex m_lock;
    int64_t m_since = 0, m_unlisted = 0;
    int m_count = 0;
};

} // namespace tools
