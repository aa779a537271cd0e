#include "server/accounts/rankings.h"

#include <iterator>

namespace server {

static constexpr size_t MaxRanked = 1000, MaxShown = 20; // some accounts may be deleted meanwhile

void Rankings::Read(const Accounts& accounts, int64_t day) {
    m_day = day;
    for (const auto& [user, account] : accounts.All())
        if (account->TaskDay == m_day)
            for (const auto& [list, score] : account->Scores) Change(*account, list, 0);
}

void Rankings::Change(const Account& account, const std::string& list, int32_t before) {
    // Another day may also be an earlier one, after the clock was ahead.
    if (account.TaskDay != m_day) {
        m_lists.clear();
        m_day = account.TaskDay;
    }
    Scores& scores = m_lists[list];
    scores.erase({before, account.Data.UserId});
    scores.insert({account.Scores.at(list), account.Data.UserId});
    if (scores.size() > MaxRanked) scores.erase(std::prev(scores.end()));
}

std::vector<const Account*> Rankings::Best(Accounts& accounts, const std::string& list, int64_t day) {
    std::vector<const Account*> best;
    auto scores = m_lists.find(list);
    if (day != m_day || scores == m_lists.end()) return best;
    Scores& all = scores->second;
    for (auto next = all.begin(); next != all.end() && next->first > 0 && best.size() < MaxShown;) {
        const Account* account = accounts.Find(next->second);
        if (account) best.push_back(account);
        next = account ? std::next(next) : all.erase(next);
    }
    return best;
}

} // namespace server
