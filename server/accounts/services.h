#pragma once
#include <deque>
#include <memory>
#include <random>

#include "common/event.h"
#include "server/accounts/accounts.h"
#include "server/accounts/rankings.h"
#include "server/accounts/tables.h"
#include "server/accounts/ticket_cache.h"
#include "server/base/clock.h"
#include "server/base/faults.h"
#include "server/base/limits.h"
#include "server/base/options.h"
#include "server/base/task_queue.h"

namespace server {

class AccountFile;
class Audits;
class Referee;
class TeamRooms;
class Matchmaking;
class MatchRooms;

// What the parts of the server know of each other. Only the battles' thread touches it; others leave it tasks.
struct Services {
    Services(ServerOptions options, ServerTables tables);

    TaskQueue Tasks;
    ServerOptions Options;
    const ServerTables Tables;
    ServerClock Clock;
    server::Faults Faults;
    server::Accounts Accounts{Clock, Tables};
    AccountFile* Kept = nullptr; // null: the accounts end with the server
    server::Rankings Rankings;
    std::shared_ptr<server::Referee> Referee;
    std::shared_ptr<server::Audits> Audits;
    std::shared_ptr<TeamRooms> Teams;
    std::shared_ptr<Matchmaking> Tickets;
    std::shared_ptr<MatchRooms> Matches;
    TicketCache TicketStates;
    std::deque<std::string> Analytics, Completions; // the last ones, as JSON
    std::deque<std::string> Feedback, Crashes;      // so are these
    std::map<int32_t, std::string> NextSettlement;  // figures that a test wants a user to get, as JSON
    std::random_device Random;                      // whoever could tell what comes next would open his chests by it

    void Reset(); // no state, no rules
    bool HasReferee() const;
    // What has changed is written down. The number of a change that must be on the disk before anybody is told; 0:
    // none.
    int64_t Note();
    bool IsKept(int64_t change) const;
    void Forget(int32_t user); // closes his connections and removes his account
    common::Event<int32_t> Forgotten;
    bool IsAway(int32_t user) const; // from lobby and battle, and none waits for him
    void ForgetGuests();             // some of those who never played and went long ago; often

    int32_t Draw(int32_t low, int32_t high) { return std::uniform_int_distribution<int32_t>(low, high)(Random); }
    void Keep(std::deque<std::string>& list, std::string text) {
        if (text.size() > LongestJson) return; // no game says so much at once
        list.push_back(std::move(text));
        if (list.size() > 1000) list.pop_front();
    }
};

} // namespace server
