#pragma once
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
class RefereeProgram;
class TeamRooms;
class Matchmaking;
class MatchRooms;

// The state and the services that all parts of the server share. Only the main thread touches them; others use Tasks.
struct Services {
    Services(ServerOptions options, ServerTables tables);

    TaskQueue Tasks;
    ServerOptions Options;
    const ServerTables Tables;
    ServerClock Clock;
    server::Faults Faults;
    server::Accounts Accounts{Clock, Tables};
    AccountFile* Storage = nullptr; // null: accounts aren't stored
    server::Rankings Rankings;
    TicketCache TicketStates;                      // thread-safe
    std::map<int32_t, std::string> NextSettlement; // for tests: overrides a user's next settlement, as JSON
    // Must not be predictable: players could choose when to open chests.
    std::random_device Random;

    void Reset(); // clears all state and fault rules
    // Passes all account changes to the file. Returns the number of the change that must be stored before the client
    // gets an answer; 0: nothing to wait for.
    int64_t SaveChanges();
    bool IsCommitted(int64_t change) const;
    void DeleteAccount(int32_t user); // and closes its connections
    common::Event<int32_t> AccountDeleted;
    bool IsAway(int32_t user) const;    // neither in the lobby nor in a battle, and no battle expects them
    bool MayReturn(int32_t user) const; // to a battle that they have joined
    void DeleteInactiveGuests();        // some of them; call it often
    int64_t Today() const {             // number of the day, by which tasks, offers and rankings are renewed
        constexpr int64_t Hour = 3'600'000;
        return (ServerClock::Unix() + Clock.Skipped - Tables.DailyRefreshHour * Hour) / (24 * Hour);
    }

    int64_t SeasonStart() const { // of the running one, Unix time in seconds
        return Tables.SeasonAt((ServerClock::Unix() + Clock.Skipped) / 1000).Start;
    }

    // Destroyed before the rest, as they pay the last rewards.
    std::shared_ptr<RefereeProgram> Referees;
    std::shared_ptr<TeamRooms> Teams;
    std::shared_ptr<Matchmaking> Tickets;
    std::shared_ptr<MatchRooms> Matches;

    int32_t RandomInt(int32_t low, int32_t high) { return std::uniform_int_distribution<int32_t>(low, high)(Random); }
};

} // namespace server
