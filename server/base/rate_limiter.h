#pragma once
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string>
#include <unordered_map>

namespace server {

// How much somebody may have: so much at once, and then so much a second.
class RateLimiter {
  public:
    RateLimiter(double most, double perSecond) : m_most(most), m_perSecond(perSecond) {}
    bool Has(const std::string& who, double cost, int64_t now) const {
        auto his = m_all.find(who);
        return his == m_all.end() || At(his->second, now) >= cost;
    }
    bool Take(const std::string& who, double cost, int64_t now) { // by ServerClock::Steady()
        if (m_all.size() >= m_tidyAt) {                           // whoever has been away has all again
            std::erase_if(m_all, [this, now](const auto& each) { return At(each.second, now) >= m_most; });
            m_tidyAt = std::max<size_t>(1000, m_all.size() * 2);
        }
        Bucket& his = m_all.try_emplace(who, Bucket{m_most, now}).first->second;
        his.Left = At(his, now) - cost;
        his.Since = now;
        if (his.Left >= 0) return true;
        his.Left += cost; // what is refused costs nothing
        return false;
    }
    // What he has had already turns out to cost more.
    void Owe(const std::string& who, double cost, int64_t now) {
        if (auto his = m_all.find(who); his != m_all.end())
            his->second = {std::max(At(his->second, now) - cost, -m_most), now};
    }

  private:
    struct Bucket {
        double Left = 0;
        int64_t Since = 0;
    };
    double At(const Bucket& his, int64_t now) const {
        return std::min(m_most, his.Left + double(now - his.Since) / 1e6 * m_perSecond);
    }

    const double m_most, m_perSecond;
    std::unordered_map<std::string, Bucket> m_all;
    size_t m_tidyAt = 1000; // so many
};

} // namespace server
