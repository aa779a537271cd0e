#pragma once
#include <algorithm>
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

namespace tools {

// What somebody has left stays his for a while, in case he was only lost. But whoever looks in for a moment now and
// then could keep any number of such things, and each takes time. When there are too many, those go that whoever has
// most has left longest ago. Where nobody has many, all may have been lost at once. What several people have left
// belongs to whom has fewest of them: he is the one who may come back for it.
template <class T>
class Deserted {
  public:
    explicit Deserted(int people) : m_most(size_t(std::max(50, people / 4))) {}

    void Add(const std::set<std::string>& places, int64_t since, T thing) { // by where they were
        for (const std::string& each : places) ++m_has[each];
        if (!places.empty()) m_all.push_back({places, since, thing});
    }
    std::vector<T> TooMany(size_t all) {
        std::vector<T> found;
        if (all <= m_most || m_all.empty()) return found;
        auto has = [this](const std::string& place) { return m_has.at(place); };
        std::map<std::string, std::vector<std::pair<int64_t, T>>> left;
        for (const Thing& each : m_all)
            left[*std::ranges::min_element(each.Places, {}, has)].emplace_back(each.Since, each.What);
        auto& his = std::ranges::max_element(left, {}, [](const auto& entry) { return entry.second.size(); })->second;
        constexpr size_t Few = 20;
        if (his.size() <= Few) return found;
        std::ranges::sort(his);
        his.resize(std::min(his.size() - Few, all - m_most));
        for (const auto& [since, thing] : his) found.push_back(thing);
        return found;
    }

  private:
    struct Thing {
        std::set<std::string> Places;
        int64_t Since;
        T What;
    };
    size_t m_most;
    std::vector<Thing> m_all;
    std::map<std::string, size_t> m_has; // by place
};

} // namespace tools
