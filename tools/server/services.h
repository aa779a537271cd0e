#pragma once
#include <deque>
#include <memory>
#include <random>

#include "common/event.h"
#include "tools/server/accounts.h"
#include "tools/server/audits.h"
#include "tools/server/clock.h"
#include "tools/server/errands.h"
#include "tools/server/faults.h"
#include "tools/server/limits.h"
#include "tools/server/options.h"
#include "tools/server/rankings.h"
#include "tools/server/referee.h"
#include "tools/server/server_lock.h"
#include "tools/server/tables.h"
#include "tools/server/waiting.h"

namespace tools {

class AccountFile;
class TeamRooms;
class Matchmaking;
class MatchRooms;

// What the parts of the server know of each other. Whoever touches any of it holds the lock.
struct Services {
    Services(ServerOptions options, ServerTables tables) : Options(std::move(options)), Tables(std::move(tables)) {}

    ServerLock Lock;
    tools::Errands Errands;
    ServerOptions Options;
    const ServerTables Tables;
    ServerClock Clock;
    tools::Faults Faults;
    tools::Accounts Accounts{Clock, Tables};
    AccountFile* Kept = nullptr; // null: the accounts end with the server
    tools::Referee Referee{Options.Referee};
    tools::Audits Audits;
    tools::Rankings Rankings;
    std::shared_ptr<TeamRooms> Teams;
    std::shared_ptr<Matchmaking> Tickets;
    std::shared_ptr<MatchRooms> Matches;
    tools::Waiting Waiting;
    std::deque<std::string> Analytics, Completions; // the last ones, as JSON
    std::map<int32_t, std::string> NextSettlement;  // figures that a test wants a user to get, as JSON
    std::random_device Random;                      // whoever could tell what comes next would open his chests by it

    void Reset(); // no state, no rules
    // What has changed is written down. The number of a change that must be on the disk before anybody is told; 0:
    // none.
    int64_t Note();
    bool IsKept(int64_t change) const;
    void Forget(int32_t user); // closes his connections and removes his account
    common::Event<int32_t> Forgotten;
    bool IsAway(int32_t user) const; // from lobby and battle, and none waits for him
    void ForgetGuests();             // some of those who never played and went long ago; often
    void MakeRoom();                 // somebody who has never played goes, if there are too many

    int32_t Draw(int32_t low, int32_t high) { return std::uniform_int_distribution<int32_t>(low, high)(Random); }
    void Keep(std::deque<std::string>& list, std::string text) {
        if (text.size() > LongestJson) return; // no game says so much at once
        list.push_back(std::move(text));
        if (list.size() > 1000) list.pop_front();
    }
};

} // namespace tools
