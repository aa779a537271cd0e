#pragma once
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <unordered_map>

namespace server {

// There isn't always enough for all who want something: whoever has had least comes next. Nobody saves up what he
// hasn't wanted: who is new, or was away, begins where the others are.
template <class Key>
class FairShare {
  public:
    int64_t Of(const Key& who) const { // the smallest is next
        const auto his = m_had.find(who);
        return his == m_had.end() ? m_least : std::max(his->second, m_least);
    }
    void Take(const Key& who, int64_t cost = 1) {
        const int64_t had = Of(who);
        m_least = std::max(m_least, had);
        m_had[who] = had + cost;
        if (m_had.size() < m_tidyAt) return;
        std::erase_if(m_had, [this](const auto& each) { return each.second <= m_least; });
        m_tidyAt = std::max<size_t>(1000, m_had.size() * 2);
    }

  private:
    std::unordered_map<Key, int64_t> m_had;
    int64_t m_least = 0;
    size_t m_tidyAt = 1000; // so many
};

} // namespace server
