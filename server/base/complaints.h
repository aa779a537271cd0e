#pragma once
#include <mutex>
#include <string_view>

#include "common/log.h"
#include "server/base/allowances.h"
#include "server/base/clock.h"

namespace server {

// What the log says of strangers' nonsense: some lines a minute. Else they would fill the disk with it.
class Complaints {
  public:
    template <class... Args>
    void Add(std::string_view text, const Args&... args) {
        const std::lock_guard lock(m_lock);
        if (m_lines.Take("", 1, ServerClock::Steady())) common::SimLog::Warn(text, args...);
    }

  private:
    std::mutex m_lock;
    Allowances m_lines{20, 1. / 3};
};

} // namespace server
