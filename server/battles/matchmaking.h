#pragma once
#include <map>
#include <optional>
#include <string>
#include <unordered_map>

#include "server/accounts/services.h"
#include "server/battles/battle_group.h"
#include "wire/service_records.h"

namespace server {

// Who waits for a match. Whoever has waited longest is the first in the next battle, friends stay in one team, and
// after a while bots take the places that are free. Only those with the same version of the game meet.
class Matchmaking {
  public:
    explicit Matchmaking(Services& services) : m_services(services) {}

    // The ticket's id; nothing when the request isn't sound, and Problem says why.
    std::optional<std::string> Create(int32_t user, const wire::TicketCreateRequest& request, std::string* problem);
    std::optional<wire::TicketGetResponse> Get(int32_t user, const std::string& id);
    // Of a team only the host may do these.
    bool Delete(int32_t user, const std::string& id);
    bool Complete(int32_t user, const std::string& id); // no more waiting: bots take the missing places
    // He is taken off the ticket that he waits on. With an id, only off that one: he may have a newer one by now.
    void Leave(int32_t user, const std::string& id = {});
    bool IsWaiting(int32_t user) const { return m_waitsOn.contains(user); }
    void FillNow();
    void Advance();

    const std::map<std::string, Ticket>& All() const { return m_tickets; }

  private:
    Ticket* Find(int32_t user, const std::string& id);
    Ticket* FindOwn(int32_t user, const std::string& id); // that he may decide about
    void End(Ticket& ticket, wire::MatchTicketState state);
    void Open(const GameMode& mode, BattleGroup& group);

    Services& m_services;
    std::map<std::string, Ticket> m_tickets;        // the oldest first
    std::unordered_map<int64_t, Ticket*> m_waitsOn; // by user
    int64_t m_last = 1'000'000'000'000;             // id: all are as long, and so in order
    int64_t m_formed = 0;                           // ms, by the server's clock
};

} // namespace server
