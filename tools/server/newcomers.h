#pragma once
#include <cstddef>
#include <cstdint>
#include <map>
#include <set>
#include <utility>

namespace tools {

// Accounts that may never have fought, by the place from which they came. Somebody can make any number of them, but
// from few places: when some have to go, it is those of the places with most, the first ones first.
class Newcomers {
  public:
    void Add(int32_t place, int32_t user) {
        Change(place, [user](Place& at) { at.Free.insert(user), at.Busy.erase(user); });
    }
    void SetBusy(int32_t place, int32_t user) { // he can't go now, but is one of them
        Change(place, [user](Place& at) { at.Free.erase(user), at.Busy.insert(user); });
    }
    void Remove(int32_t place, int32_t user) {
        Change(place, [user](Place& at) { at.Free.erase(user), at.Busy.erase(user); });
    }
    size_t Count() const { return m_count; }
    // 0: nobody. Whoever came nearly alone isn't asked only because all are busy where most came from, unless he must.
    int32_t First(bool must) const {
        if (m_byFree.empty()) return 0;
        const Place& at = m_places.at(m_byFree.rbegin()->second);
        return must || at.Count() * 2 > m_byCount.rbegin()->first ? *at.Free.begin() : 0;
    }

  private:
    struct Place {
        std::set<int32_t> Free, Busy;
        size_t Count() const { return Free.size() + Busy.size(); }
    };
    using Order = std::set<std::pair<size_t, int32_t>>; // how many, and the place
    static void Move(Order& order, int32_t place, size_t from, size_t to) {
        if (from == to) return;
        order.erase({from, place});
        if (to > 0) order.insert({to, place});
    }
    template <class T>
    void Change(int32_t place, const T& change) {
        Place& at = m_places[place];
        const size_t count = at.Count(), free = at.Free.size();
        change(at);
        Move(m_byCount, place, count, at.Count());
        Move(m_byFree, place, free, at.Free.size());
        m_count += at.Count() - count;
        if (at.Count() == 0) m_places.erase(place);
    }

    std::map<int32_t, Place> m_places;
    Order m_byCount, m_byFree;
    size_t m_count = 0;
};

} // namespace tools
