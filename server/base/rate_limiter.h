#pragma once
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string>
#include <unordered_map>

namespace server {

// Rate limit by a token bucket per key: `burst` at once, refilled by `perSecond`. Times are those of
// ServerClock::Steady().
class RateLimiter {
  public:
    RateLimiter(double burst, double perSecond) : m_burst(burst), m_perSecond(perSecond) {}
    bool CanConsume(const std::string& key, double cost, int64_t now) const {
        auto bucket = m_all.find(key);
        return bucket == m_all.end() || At(bucket->second, now) >= cost;
    }
    bool TryConsume(const std::string& key, double cost, int64_t now) {
        if (m_all.size() >= m_tidyAt) { // full buckets needn't be kept
            std::erase_if(m_all, [this, now](const auto& each) { return At(each.second, now) >= m_burst; });
            m_tidyAt = std::max<size_t>(1000, m_all.size() * 2);
        }
        Bucket& bucket = m_all.try_emplace(key, Bucket{m_burst, now}).first->second;
        bucket.Left = At(bucket, now) - cost;
        bucket.Since = now;
        if (bucket.Left >= 0) return true;
        bucket.Left += cost; // refused requests cost nothing
        return false;
    }
    // Charges more for an earlier request, whose full cost is known only afterwards. The balance may fall to -burst.
    void Charge(const std::string& key, double cost, int64_t now) {
        if (auto bucket = m_all.find(key); bucket != m_all.end())
            bucket->second = {std::max(At(bucket->second, now) - cost, -m_burst), now};
    }

  private:
    struct Bucket {
        double Left = 0;
        int64_t Since = 0;
    };
    double At(const Bucket& bucket, int64_t now) const {
        return std::min(m_burst, bucket.Left + double(now - bucket.Since) / 1e6 * m_perSecond);
    }

    const double m_burst, m_perSecond;
    std::unordered_map<std::string, Bucket> m_all;
    size_t m_tidyAt = 1000; // entries at which the next clean-up runs
};

} // namespace server
