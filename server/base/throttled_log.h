#pragma once
#include <mutex>
#include <string_view>

#include "common/log.h"
#include "common/rate_limiter.h"
#include "server/base/clock.h"
#include "server/base/names.h"

namespace server {

// Rate-limited warnings about invalid input from the network, which could fill the disk otherwise.
class ThrottledLog {
  public:
    template <class... Args>
    void Warn(std::string_view text, const Args&... args) {
        const std::lock_guard lock(m_lock);
        if (m_lines.TryConsume("", 1, ServerClock::Steady()))
            common::SimLog::Warn("{0}", WithoutControls(common::Format(text, args...)));
    }

  private:
    std::mutex m_lock;
    common::RateLimiter m_lines{20, 1. / 3};
};

} // namespace server
