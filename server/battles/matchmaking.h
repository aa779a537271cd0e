#pragma once
#include <map>
#include <optional>
#include <string>
#include <unordered_map>

#include "server/accounts/services.h"
#include "server/battles/battle_group.h"
#include "wire/service_records.h"

namespace server {

// Matches players who search for a battle. The oldest tickets come first, friends stay in one team, and after a while
// bots take the free places. Only players with the same game version meet.
class Matchmaking {
  public:
    explicit Matchmaking(Services& services) : m_services(services) {}

    // Returns the ticket's id; nothing if the request is refused, with the reason in `problem`.
    std::optional<std::string> Create(int32_t user, const wire::TicketCreateRequest& request, std::string* problem);
    std::optional<wire::TicketGetResponse> Get(int32_t user, const std::string& id);
    // For a team's ticket only the host may call these.
    bool Delete(int32_t user, const std::string& id);
    bool Complete(int32_t user, const std::string& id); // starts without waiting for more players
    // Removes the player from their ticket. With an id, only from that one: there may be a newer ticket.
    void Leave(int32_t user, const std::string& id = {});
    bool IsWaiting(int32_t user) const { return m_ticketOf.contains(user); }
    void FillNow();
    void Advance();

    const std::map<std::string, Ticket>& All() const { return m_tickets; }

  private:
    Ticket* Find(int32_t user, const std::string& id);
    Ticket* FindManaged(int32_t user, const std::string& id); // null: the user may not cancel or complete it
    void End(Ticket& ticket, wire::MatchTicketState state);
    void Open(const GameMode& mode, BattleGroup& group);

    Services& m_services;
    std::map<std::string, Ticket> m_tickets;         // by id, so the oldest first
    std::unordered_map<int64_t, Ticket*> m_ticketOf; // by user
    int64_t m_last = 1'000'000'000'000; // the last ticket id; all have the same length, so they sort by age
    int64_t m_formed = 0;               // time of the latest run, in ms by ServerClock
};

} // namespace server
