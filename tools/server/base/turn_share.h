#pragma once
#include <cstdint>

#include "tools/server/base/clock.h"

namespace tools {

// Any number of people may want the same at the same moment, and all battles wait for it. This is the time that it gets
// in each turn: the others come at the next ones.
class TurnShare {
  public:
    explicit TurnShare(int64_t most) : m_most(most) {} // microseconds
    void Renew() { m_used = 0; }
    bool IsUsedUp() const { return m_used >= m_most; }

    class Use { // from here on, also when it fails
      public:
        explicit Use(TurnShare& share) : m_share(share), m_begun(ServerClock::Steady()) {}
        ~Use() { m_share.m_used += ServerClock::Steady() - m_begun; }
        Use(const Use&) = delete;
        Use& operator=(const Use&) = delete;

      private:
        TurnShare& m_share;
        int64_t m_begun;
    };

  private:
    int64_t m_most, m_used = 0;
};

} // namespace tools
