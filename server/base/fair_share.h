#pragma once
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <unordered_map>

namespace server {

// Fair scheduling: the key that has used the least comes next. Unused time isn't saved up: a new or returning key
// starts at the level of the others.
template <class Key>
class FairShare {
  public:
    int64_t UsedBy(const Key& key) const { // the smallest value is served next
        const auto found = m_used.find(key);
        return found == m_used.end() ? m_min : std::max(found->second, m_min);
    }
    void Charge(const Key& key, int64_t cost = 1) {
        const int64_t used = UsedBy(key);
        m_min = std::max(m_min, used);
        m_used[key] = used + cost;
        if (m_used.size() < m_tidyAt) return;
        std::erase_if(m_used, [this](const auto& each) { return each.second <= m_min; });
        m_tidyAt = std::max<size_t>(1000, m_used.size() * 2);
    }

  private:
    std::unordered_map<Key, int64_t> m_used;
    int64_t m_min = 0;
    size_t m_tidyAt = 1000; // entries at which the next clean-up runs
};

} // namespace server
