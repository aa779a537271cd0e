#include "server/battles/matchmaking.h"

#include <algorithm>

#include "common/errors.h"
#include "server/battles/match_rooms.h"
#include "server/battles/team_rooms.h"

namespace server {

using wire::MatchPlayer;
using wire::MatchTicketState;

// In ms: between two runs, and until a silent or ended ticket is deleted.
static constexpr int64_t FormInterval = 100, Gone = 60'000;
// ms that tickets with IsComplete wait for each other before they start. Players don't notice, as clients poll only
// every half second.
static constexpr int64_t ImpatientWait = 400;
static constexpr size_t MaxCustomData = 256; // bytes per player; all players in the battle receive it

std::optional<std::string> Matchmaking::Create(int32_t user, const wire::TicketCreateRequest& request,
                                               std::string* problem) {
    // With other rules than the referee's a game would be corrected all the time.
    if (const int32_t version = m_services.Options.Version)
        if (const char* refusal = wire::VersionProblem(request.Param.Version, version, wire::GameOutdated)) {
            *problem = refusal;
            return std::nullopt;
        }
    const GameMode* mode = m_services.Tables.ModeOf(request.QueueName); // may be missing in other versions
    if (!mode) throw common::DataError("there is no such queue");
    std::vector<int64_t> people{user};
    if (std::ranges::any_of(request.Players, [user](const MatchPlayer& each) { return each.Id != user; })) {
        if (!m_services.Teams->SearchesFor(user, request)) {
            *problem = "NotAllPlayerReady";
            return std::nullopt;
        }
        // Leaves out members who are leaving the team or have begun something else.
        for (const wire::LobbyPlayerPacket& each : m_services.Teams->RoomOf(user)->Players)
            if (each.Id != user && each.State == wire::LobbyPlayerState::Ready && !m_services.Matches->RoomOf(each.Id))
                people.push_back(each.Id);
    } else {
        m_services.Teams->ClearReady(user);
    }
    const std::string id = std::to_string(++m_last);
    Ticket& ticket = m_tickets[id];
    for (const int64_t each : people) {
        Leave(int32_t(each)); // a player has only one ticket
        m_ticketOf[each] = &ticket;
        const auto requested = std::ranges::find(request.Players, each, &MatchPlayer::Id);
        const bool hasData =
            requested != request.Players.end() && requested->CustomData.value_or("").size() <= MaxCustomData;
        ticket.Players.push_back({each, hasData ? requested->CustomData : std::nullopt});
    }
    m_services.Matches->GiveUp(user); // a new search gives up the place in a running battle
    ticket.Mode = mode;
    ticket.Version = request.Param.Version;
    ticket.IsComplete = request.Param.Bot;
    ticket.Created = m_services.Clock.Now();
    ticket.Status = std::make_shared<WaitingTicket>(id, int32_t(people.size()));
    return id;
}
void Matchmaking::End(Ticket& ticket, MatchTicketState state) {
    for (const MatchPlayer& player : ticket.Players)
        if (const auto entry = m_ticketOf.find(player.Id); entry != m_ticketOf.end() && entry->second == &ticket)
            m_ticketOf.erase(entry);
    ticket.Status->Waits = false;
    ticket.State = state;
    ticket.Ended = m_services.Clock.Now();
}

Ticket* Matchmaking::Find(int32_t user, const std::string& id) {
    const auto found = m_tickets.find(id);
    const bool isOnTicket =
        found != m_tickets.end() && std::ranges::count(found->second.Players, user, &MatchPlayer::Id) > 0;
    return isOnTicket ? &found->second : nullptr;
}
std::optional<wire::TicketGetResponse> Matchmaking::Get(int32_t user, const std::string& id) {
    const Ticket* ticket = Find(user, id);
    if (!ticket) return {};
    ticket->Status->RecordPoll();
    const int port = ticket->State == MatchTicketState::MatchFound ? m_services.Matches->Port() : 0;
    return wire::TicketGetResponse{id, ticket->State, {}, port, ticket->Status->Count, {}};
}
Ticket* Matchmaking::FindManaged(int32_t user, const std::string& id) {
    Ticket* ticket = Find(user, id);
    const wire::LobbyRoomPacket* room = m_services.Teams->RoomOf(user);
    return !ticket || ticket->Players.size() == 1 || (room && room->HostId == user) ? ticket : nullptr;
}
bool Matchmaking::Delete(int32_t user, const std::string& id) {
    Ticket* ticket = FindManaged(user, id);
    if (!ticket) return false;
    End(*ticket, MatchTicketState::Timeout);
    return m_tickets.erase(id) > 0;
}
bool Matchmaking::Complete(int32_t user, const std::string& id) {
    Ticket* ticket = FindManaged(user, id);
    if (ticket) ticket->IsComplete = true;
    return ticket != nullptr;
}
void Matchmaking::Leave(int32_t user, const std::string& id) {
    const auto entry = m_ticketOf.find(user);
    if (entry == m_ticketOf.end() || (!id.empty() && entry->second->Status->Id != id)) return;
    Ticket& ticket = *entry->second;
    m_ticketOf.erase(entry);
    std::erase_if(ticket.Players, [user](const MatchPlayer& player) { return player.Id == user; });
    if (!ticket.Players.empty()) return;
    ticket.Status->Waits = false;
    m_tickets.erase(std::string(ticket.Status->Id));
}
void Matchmaking::FillNow() {
    for (auto& [id, ticket] : m_tickets) ticket.IsComplete = true;
}

void Matchmaking::Advance() {
    const ServerOptions& options = m_services.Options;
    const int64_t now = m_services.Clock.Now(), steady = ServerClock::Steady();
    if (now - m_formed < FormInterval) return;
    m_formed = now;
    struct Groups {
        BattleGroup All, Impatient; // Impatient: tickets with IsComplete
    };
    std::map<std::pair<const GameMode*, int32_t>, Groups> groups; // by mode and game version
    for (auto next = m_tickets.begin(); next != m_tickets.end();) {
        Ticket& ticket = next->second;
        const bool isWaiting = ticket.State == MatchTicketState::Matching;
        const int64_t silent = (steady - ticket.Status->LastPoll) / 1000;
        if ((isWaiting ? silent : now - ticket.Ended) > Gone) {
            End(ticket, MatchTicketState::Timeout);
            next = m_tickets.erase(next);
            continue;
        }
        ++next;
        // Clients poll twice a second. A silent one would miss its battle, but its ticket stays for a while: the client
        // may come back, or the team's next host take over.
        if (!isWaiting || silent >= options.TicketPollTimeout) continue;
        const GameMode& mode = *ticket.Mode;
        auto& [all, impatient] =
            groups.try_emplace({&mode, ticket.Version}, Groups{BattleGroup(mode), BattleGroup(mode)}).first->second;
        if (!all.Add(ticket)) continue;
        if (ticket.IsComplete) impatient.Add(ticket);
        if (all.PlayerCount() < all.Places()) continue;
        Open(mode, all);
        groups.erase({&mode, ticket.Version}); // the next tickets form another group
    }
    for (auto& [key, each] : groups) {
        const int64_t age = now - each.All.Tickets().front()->Created;
        if (!options.NoBots && age >= options.FillAfter) {
            Open(*key.first, each.All);
            continue;
        }
        // Tickets with IsComplete start without those that want to wait.
        const auto& impatient = each.Impatient.Tickets();
        if (!impatient.empty() && now - impatient.front()->Created >= ImpatientWait) {
            Open(*key.first, each.Impatient);
            continue;
        }
        int64_t count = each.All.PlayerCount();
        if (!options.NoBots && age > options.BotsFrom)
            count += (each.All.Places() - count) * (age - options.BotsFrom) / (options.FillAfter - options.BotsFrom);
        for (Ticket* ticket : each.All.Tickets()) {
            ticket->Status->Count = int32_t(count);
            if (now - ticket->Created >= options.TicketTimeout) End(*ticket, MatchTicketState::Timeout);
        }
    }
}

void Matchmaking::Open(const GameMode& mode, BattleGroup& group) {
    m_services.Matches->Open(mode, group.Deal(), group.Tickets().front()->Version);
    for (Ticket* ticket : group.Tickets()) {
        End(*ticket, MatchTicketState::MatchFound);
        ticket->Status->Count = mode.TotalPlayers();
        m_services.Teams->Begin(ticket->Players.front().Id);
    }
}

} // namespace server
