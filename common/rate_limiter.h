#pragma once
#include <string>
#include <unordered_map>

#include "common/token_bucket.h"

namespace common {

// Rate limit by a token bucket per key: `burst` at once, refilled by `perSecond`. Times are in microseconds.
class RateLimiter {
  public:
    RateLimiter(double burst, double perSecond) : m_full(burst, perSecond) {}
    bool CanConsume(const std::string& key, double cost, int64_t now) const {
        auto bucket = m_all.find(key);
        return bucket == m_all.end() || bucket->second.Left(now) >= cost;
    }
    bool TryConsume(const std::string& key, double cost, int64_t now) {
        if (m_all.size() >= m_tidyAt) { // full buckets needn't be kept
            std::erase_if(m_all, [now](const auto& each) { return each.second.IsFull(now); });
            m_tidyAt = std::max<size_t>(1000, m_all.size() * 2);
        }
        return m_all.try_emplace(key, m_full).first->second.TryConsume(cost, now);
    }
    // Charges more for an earlier request, whose full cost is known only afterwards.
    void Charge(const std::string& key, double cost, int64_t now) {
        if (auto bucket = m_all.find(key); bucket != m_all.end()) bucket->second.Charge(cost, now);
    }

  private:
    const TokenBucket m_full;
    std::unordered_map<std::string, TokenBucket> m_all;
    size_t m_tidyAt = 1000; // entries at which the next clean-up runs
};

} // namespace common
