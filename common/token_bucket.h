#pragma once
#include <algorithm>
#include <cstdint>

namespace common {

// A rate limit: `burst` at once, refilled by `perSecond`. Times are in microseconds of any one clock, from 0 on.
class TokenBucket {
  public:
    TokenBucket(double burst, double perSecond) : m_burst(burst), m_perSecond(perSecond), m_left(burst) {}

    double Left(int64_t now) const { return std::min(m_burst, m_left + double(now - m_since) / 1e6 * m_perSecond); }
    bool IsFull(int64_t now) const { return Left(now) >= m_burst; }
    // Refused requests cost nothing.
    bool TryConsume(double cost, int64_t now) {
        if (Left(now) < cost) return false;
        Charge(cost, now);
        return true;
    }
    // For costs that are known only afterwards. The balance may fall to -burst.
    void Charge(double cost, int64_t now) {
        m_left = std::max(Left(now) - cost, -m_burst);
        m_since = now;
    }

  private:
    double m_burst, m_perSecond;
    double m_left;
    int64_t m_since = 0; // the time of m_left
};

} // namespace common
