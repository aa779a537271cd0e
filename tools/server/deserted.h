#pragma once
#include <algorithm>
#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace tools {

// What somebody has left stays his for a while, in case he was only lost. But whoever looks in for a moment now and
// then could keep any number of such things, and each takes time. When there are too many, those go that whoever has
// most has left longest ago. Where nobody has many, all may have been lost at once.
template <class T>
class Deserted {
  public:
    explicit Deserted(int people) : m_most(size_t(std::max(50, people / 4))) {}

    void Add(const std::string& place, int64_t since, T thing) { m_left[place].emplace_back(since, thing); }
    std::vector<T> TooMany(size_t all) {
        std::vector<T> found;
        if (all <= m_most || m_left.empty()) return found;
        auto sizeOf = [](const auto& entry) { return entry.second.size(); };
        auto& his = std::ranges::max_element(m_left, {}, sizeOf)->second;
        constexpr size_t Few = 20;
        if (his.size() <= Few) return found;
        std::ranges::sort(his);
        his.resize(std::min(his.size() - Few, all - m_most));
        for (const auto& [since, thing] : his) found.push_back(thing);
        return found;
    }

  private:
    size_t m_most;
    std::map<std::string, std::vector<std::pair<int64_t, T>>> m_left; // by where he was
};

} // namespace tools
