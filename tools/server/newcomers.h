#pragma once
#include <cstddef>
#include <cstdint>
#include <map>
#include <set>
#include <utility>

namespace tools {

// Accounts that may never have fought, by the place from which they came. Somebody can make any number of them, but
// from few places: when some have to go, it is those of the place with most, the first ones first.
class Newcomers {
  public:
    void Add(int32_t place, int32_t user) {
        std::set<int32_t>& users = m_places[place];
        m_order.erase({users.size(), place});
        m_count += users.insert(user).second;
        m_order.insert({users.size(), place});
    }
    void Remove(int32_t place, int32_t user) {
        auto found = m_places.find(place);
        if (found == m_places.end() || !found->second.contains(user)) return;
        m_order.erase({found->second.size(), place});
        found->second.erase(user);
        --m_count;
        found->second.empty() ? void(m_places.erase(found)) : void(m_order.insert({found->second.size(), place}));
    }
    size_t Count() const { return m_count; }
    int32_t First() const { // a user; 0: there is none
        return m_order.empty() ? 0 : *m_places.at(m_order.rbegin()->second).begin();
    }

  private:
    std::map<int32_t, std::set<int32_t>> m_places;
    std::set<std::pair<size_t, int32_t>> m_order; // how many, and the place
    size_t m_count = 0;
};

} // namespace tools
