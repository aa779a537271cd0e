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
    // 0: nobody. Where all are busy, their neighbours' turn doesn't come to somebody who came nearly alone.
    int32_t First() const {
        int looks = 50;
        const size_t most = m_order.empty() ? 0 : m_order.rbegin()->first;
        for (auto each = m_order.rbegin(); each != m_order.rend() && each->first * 2 > most && looks > 0;
             ++each, --looks)
            if (const Place& at = m_places.at(each->second); !at.Free.empty()) return *at.Free.begin();
        return 0;
    }

  private:
    struct Place {
        std::set<int32_t> Free, Busy;
        size_t Count() const { return Free.size() + Busy.size(); }
    };
    template <class T>
    void Change(int32_t place, const T& change) {
        Place& at = m_places[place];
        const size_t before = at.Count();
        change(at);
        const size_t now = at.Count();
        m_count += now - before;
        if (now != before) m_order.erase({before, place});
        now == 0 ? void(m_places.erase(place)) : void(m_order.insert({now, place}));
    }

    std::map<int32_t, Place> m_places;
    std::set<std::pair<size_t, int32_t>> m_order; // how many, and the place
    size_t m_count = 0;
};

} // namespace tools
