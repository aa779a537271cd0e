#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "server/accounts/accounts.h"

namespace server {

// The day's best, of each list. Looking through all accounts whenever somebody asks would take long.
class Rankings {
  public:
    void Read(const Accounts& accounts);                                      // when the server begins
    void Change(const Account& who, const std::string& list, int32_t before); // to the score that he has there now
    // Only of those whose battles have all been looked into.
    std::vector<const Account*> Best(Accounts& accounts, const std::string& list, int64_t day,
                                     const std::function<bool(int32_t)>& isProved);

  private:
    using Scores = std::set<std::pair<int32_t, int32_t>, std::greater<>>; // and whose they are
    struct Shown {
        int64_t Until = 0;
        std::vector<int32_t> Users;
    };
    std::map<std::string, Scores> m_lists;
    std::map<std::string, Shown> m_shown; // of these
    int64_t m_day = 0;
};

} // namespace server
