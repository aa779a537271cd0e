/*
 * Keeps, for the newest day it has met, an ordered set of score and user for each list, and picks
 * from it those to be shown. Read fills the sets through Change, which swaps a player's old pair
 * for his new one. Best walks a set from its beginning and drops the pairs that the accounts no
 * longer bear out.
 */
#include "tools/server/rankings.h"

#include <iterator>

namespace tools {

// Some hundred who lie must not push out the others: what they say counts until the referee has looked.
static constexpr size_t MostListed = 100'000, MostShown = 20;

void Rankings::Read(const Accounts& accounts) {
    for (const auto& [user, account] : accounts.All())
        for (const auto& [list, score] : account->Scores) Change(*account, list, 0);
}

void Rankings::Change(const Account& who, const std::string& list, int32_t before) {
    if (who.TaskDay < m_day) return;
    if (who.TaskDay > m_day) m_lists.clear(), m_day = who.TaskDay;
    Scores& scores = m_lists[list];
    // A pair is found only by the score from before. If `before` is wrong the old pair stays,
    // until Best sees that the account says otherwise.
    scores.erase({before, who.Data.UserId});
    scores.insert({who.Scores.at(list), who.Data.UserId});
    if (scores.size() > MostListed) scores.erase(std::prev(scores.end()));
}

std::vector<const Account*> Rankings::Best(Accounts& accounts, const std::string& list, int64_t day,
                                           const std::function<bool(int32_t)>& isProved) {
    std::vector<const Account*> best;
    auto scores = m_lists.find(list);
    if (day != m_day || scores == m_lists.end()) return best;
    for (auto next = scores->second.begin(); next != scores->second.end() && best.size() < MostShown;) {
        const Account* account = accounts.Find(next->second);
        const bool isHis = account && account->TaskDay == day && account->Scores.contains(list) &&
                           account->Scores.at(list) == next->first;
        if (isHis && next->first > 0 && isProved(next->second)) best.push_back(account);
        next = isHis ? std::next(next) : scores->second.erase(next); // he has gone, or it was taken back
    }
    return best;
}

} // namespace tools
