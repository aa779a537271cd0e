#pragma once
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "server/accounts/accounts.h"

namespace server {

// The leaderboards: today's best players in each ranking list, kept sorted.
class Rankings {
  public:
    void Read(const Accounts& accounts, int64_t day); // at the server's start
    // Updates a player's place after their score in that list has changed.
    void Change(const Account& account, const std::string& list, int32_t before);
    std::vector<const Account*> Best(Accounts& accounts, const std::string& list, int64_t day);

  private:
    using Scores = std::set<std::pair<int32_t, int32_t>, std::greater<>>; // score, user id
    std::map<std::string, Scores> m_lists;
    int64_t m_day = 0;
};

} // namespace server
