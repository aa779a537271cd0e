#include "server/accounts/rankings.h"

#include <iterator>

namespace server {

// The lists are much longer than what is shown: hundreds of false scores, which stay in them until the referee has
// verified the battles, must not push the true ones out.
static constexpr size_t MostRanked = 100'000, MostShown = 20;
static constexpr int64_t ShownFor = 1'000'000; // microseconds that a list is cached

void Rankings::Read(const Accounts& accounts) {
    for (const auto& [user, account] : accounts.All())
        for (const auto& [list, score] : account->Scores) Change(*account, list, 0);
}

void Rankings::Change(const Account& account, const std::string& list, int32_t before) {
    if (account.TaskDay < m_day) return;
    if (account.TaskDay > m_day) m_lists.clear(), m_shown.clear(), m_day = account.TaskDay;
    Scores& scores = m_lists[list];
    scores.erase({before, account.Data.UserId});
    scores.insert({account.Scores.at(list), account.Data.UserId});
    if (scores.size() > MostRanked) scores.erase(std::prev(scores.end()));
}

std::vector<const Account*> Rankings::Best(Accounts& accounts, const std::string& list, int64_t day,
                                           const std::function<bool(int32_t)>& isVerified) {
    if (day < m_day) { // the clock was ahead, and has been corrected
        m_lists.clear(), m_shown.clear(), m_day = day;
        for (const auto& [user, account] : accounts.All())
            if (account->TaskDay == day)
                for (const auto& [name, score] : account->Scores) Change(*account, name, 0);
    }
    std::vector<const Account*> best;
    auto scores = m_lists.find(list);
    if (day != m_day || scores == m_lists.end()) return best;
    auto scoreOf = [&](int32_t user) {
        const Account* account = accounts.Find(user);
        const bool isIn = account && account->TaskDay == day && account->Scores.contains(list);
        return std::pair(account, isIn ? account->Scores.at(list) : 0);
    };
    Scores& all = scores->second;
    Shown& shown = m_shown[list];
    // Looks past all scores not yet verified, which may be thousands.
    if (const int64_t now = ServerClock::Steady(); now >= shown.Until) {
        shown = {now + ShownFor, {}};
        for (auto next = all.begin(); next != all.end() && next->first > 0 && shown.Users.size() < MostShown;) {
            const bool isCurrent = scoreOf(next->second).second == next->first;
            if (isCurrent && isVerified(next->second)) shown.Users.push_back(next->second);
            next = isCurrent ? std::next(next) : all.erase(next); // the account is gone, or the score was taken back
        }
    }
    for (int32_t user : shown.Users)
        if (auto [account, score] = scoreOf(user); score > 0) best.push_back(account);
    return best;
}

} // namespace server
