#pragma once
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "client/net/packets/service_records.h"
#include "tools/server/battles/battle_group.h"
#include "tools/server/people/services.h"

namespace tools {

// Who waits for a match. Tickets of one queue and version form a battle: whoever waits longest is the first in it,
// friends stay together, and after a while bots take the places that are free.
class Matchmaking {
  public:
    explicit Matchmaking(Services& services) : m_services(services) {}

    // The ticket's id; nothing when the request isn't sound, and Problem says why.
    std::optional<std::string> Create(int32_t user, const client::TicketCreateRequest& request, std::string* problem);
    std::optional<client::TicketGetResponse> Get(int32_t user, const std::string& id);
    // Of a team only the host may do these.
    bool Delete(int32_t user, const std::string& id);
    bool Complete(int32_t user, const std::string& id); // no more waiting: bots take the missing places
    void Leave(int32_t user);                           // he is taken off the ticket that he waits on
    bool IsWaiting(int32_t user) const { return m_waitsOn.contains(user); }
    // Whoever was dealt into a battle and didn't come, or ran away from it and left an idle body, would do so in the
    // next one, too: until he has fought as long as he could he is dealt only among his like.
    void Missed(int32_t user) { m_absent.insert(user); }
    void Played(int32_t user) { m_absent.erase(user); }
    void FillNow();
    void Advance();

    const std::map<std::string, Ticket>& All() const { return m_tickets; }

  private:
    using Queue = std::map<int64_t, Ticket*>;                // by number
    using QueueKey = std::tuple<std::string, int32_t, bool>; // name, version, and whether they are doubtful
    static QueueKey KeyOf(const Ticket& ticket) { return {ticket.Queue, ticket.Version, ticket.IsDoubtful}; }
    Ticket* Find(int32_t user, const std::string& id);
    Ticket* FindOwn(int32_t user, const std::string& id); // that he may decide about
    void End(Ticket& ticket, client::MatchTicketState state);
    void TakeOut(const Ticket& ticket); // of those that wait
    void ForgetOld();
    bool Form(const GameMode& mode, const Queue& queue); // false: they have to wait
    void Open(const GameMode& mode, const BattleGroup& group);

    Services& m_services;
    std::map<std::string, Ticket> m_tickets;
    std::map<QueueKey, Queue> m_queues;                 // those that wait
    std::unordered_map<int64_t, std::string> m_waitsOn; // each user's ticket
    std::unordered_set<int32_t> m_absent;               // from their last battles
    QueueKey m_next;                                    // the queue that is looked at next; empty: the first
    std::string m_looked;                               // the ticket that was looked at last
    int64_t m_last = 0, m_formed = 0;                   // the last number; microseconds
};

} // namespace tools
