#include "tools/server/battles/matchmaking.h"

#include <algorithm>
#include <set>

#include "tools/server/battles/match_rooms.h"
#include "tools/server/battles/team_rooms.h"

namespace tools {

using client::MatchPlayer;
using client::MatchTicketState;

static constexpr int64_t AnswersFor = 60'000; // ms after its end
static constexpr int64_t Gone = 60'000'000;   // microseconds of silence
static constexpr int64_t FormPause = 50'000;
// Whoever wants to begin at once asks for his battle again only after half a second: others who want so may come.
static constexpr int64_t ImpatientWait = 400; // ms
// Battles wait meanwhile: the rest comes at the next turns.
static constexpr int BattlesAtOnce = 3; // of a queue
static constexpr int TicketsAtOnce = 200;
static constexpr int64_t AtMost = 2000;       // microseconds, of a turn
static constexpr size_t MostCustomData = 256; // a player's: everybody in his battle is told
static constexpr int MostLooks = 1000;        // at tickets, for one of them

std::optional<std::string> Matchmaking::Create(int32_t user, const client::TicketCreateRequest& request,
                                               std::string* problem) {
    const GameMode* mode = m_services.Tables.ModeOf(request.QueueName);
    if (!mode) return *problem = "There is no such queue.", std::nullopt;
    std::vector<MatchPlayer> people = request.Players;
    std::set<int64_t> players, allowed{user};
    const client::LobbyRoomPacket* room = m_services.Teams->RoomOf(user);
    if (room && room->HostId == user && (people.size() != 1 || people[0].Id != user)) {
        if (room->State != client::LobbyRoomState::Matching || !m_services.Teams->SearchesFor(user, request))
            return *problem = "NotAllPlayerReady", std::nullopt; // nobody is taken along who hasn't said that he is
        // Whoever leaves at this moment, or has begun something else, doesn't keep the others from playing.
        for (const client::LobbyPlayerPacket& player : room->Players)
            if (player.State == client::LobbyPlayerState::Ready && !m_services.Matches->RoomOf(player.Id))
                allowed.insert(player.Id);
        std::erase_if(people, [&allowed](const MatchPlayer& player) { return !allowed.contains(player.Id); });
    }
    for (const MatchPlayer& player : people) players.insert(player.Id);
    if (players != allowed || players.size() != people.size())
        return *problem = "A ticket is for its owner or for the members of the room that he hosts.", std::nullopt;
    if (int(players.size()) > std::min(mode->People(), std::max(1, mode->RoomSize)))
        return *problem = "This mode has no place for so many.", std::nullopt;
    for (MatchPlayer& player : people) // somebody else may have written them
        if (player.CustomData.value_or("").size() > MostCustomData) player.CustomData.reset();
    for (const MatchPlayer& player : people) Leave(int32_t(player.Id)); // nobody waits twice
    m_services.Matches->GiveUp(user); // whoever wants a new battle doesn't come back to the old one
    if (players.size() == 1) m_services.Teams->TakeBackReady(user);
    std::string id = RandomToken();
    Ticket& ticket = m_tickets[id];
    ticket.Owner = user;
    ticket.Players = std::move(people);
    ticket.Queue = request.QueueName;
    ticket.Version = request.Param.Version;
    ticket.IsComplete = request.Param.Bot;
    ticket.Created = m_services.Clock.Now();
    ticket.Told = std::make_shared<WaitingTicket>(id, int32_t(players.size()));
    ticket.Number = ++m_last;
    // One of his members doesn't keep a team from meeting others.
    const auto absent = std::ranges::count_if(players, [this](int64_t id) { return m_absent.contains(int32_t(id)); });
    ticket.IsDoubtful = !m_services.Options.NoBots && // else he might never find anybody
                        (m_absent.contains(user) || absent * 2 > std::ssize(players));
    m_queues[KeyOf(ticket)][ticket.Number] = &ticket;
    for (int64_t player : players) m_waitsOn[player] = id;
    return id;
}
void Matchmaking::TakeOut(const Ticket& ticket) {
    ticket.Told->Waits = false;
    auto queue = m_queues.find(KeyOf(ticket));
    if (queue != m_queues.end() && queue->second.erase(ticket.Number) > 0 && queue->second.empty())
        m_queues.erase(queue);
    for (const MatchPlayer& player : ticket.Players)
        if (auto waits = m_waitsOn.find(player.Id); waits != m_waitsOn.end() && waits->second == ticket.Told->Id)
            m_waitsOn.erase(waits);
}
void Matchmaking::End(Ticket& ticket, MatchTicketState state) {
    TakeOut(ticket);
    ticket.State = state;
    ticket.Ended = m_services.Clock.Now();
}

Ticket* Matchmaking::Find(int32_t user, const std::string& id) {
    auto found = m_tickets.find(id);
    return found == m_tickets.end() || !found->second.Has(user) ? nullptr : &found->second;
}
std::optional<client::TicketGetResponse> Matchmaking::Get(int32_t user, const std::string& id) {
    Ticket* ticket = Find(user, id);
    if (!ticket) return {};
    ticket->Told->Ask();
    client::TicketGetResponse answer{id, ticket->State, {}, 0, ticket->Told->Count, {}};
    if (ticket->State == MatchTicketState::MatchFound) answer.ServerPort = ticket->Port;
    return answer;
}
Ticket* Matchmaking::FindOwn(int32_t user, const std::string& id) {
    Ticket* ticket = Find(user, id);
    const client::LobbyRoomPacket* room = m_services.Teams->RoomOf(user);
    return !ticket || ticket->Players.size() == 1 || (room && room->HostId == user) ? ticket : nullptr;
}
bool Matchmaking::Delete(int32_t user, const std::string& id) {
    const Ticket* ticket = FindOwn(user, id);
    if (!ticket) return false;
    TakeOut(*ticket);
    return m_tickets.erase(id) > 0;
}
bool Matchmaking::Complete(int32_t user, const std::string& id) {
    Ticket* ticket = FindOwn(user, id);
    if (ticket) ticket->IsComplete = true;
    return ticket != nullptr;
}
void Matchmaking::Leave(int32_t user) {
    auto waits = m_waitsOn.extract(user);
    if (!waits) return;
    auto found = m_tickets.find(waits.mapped());
    std::vector<MatchPlayer>& players = found->second.Players;
    std::erase_if(players, [user](const MatchPlayer& player) { return player.Id == user; });
    if (players.empty()) {
        TakeOut(found->second);
        m_tickets.erase(found);
        return;
    }
    const auto before = std::exchange(found->second.Told, nullptr); // he is told no more
    found->second.Told = std::make_shared<WaitingTicket>(before->Id, before->Count);
    found->second.Told->Asked = before->Asked.load();
    before->Waits = false;
}
void Matchmaking::FillNow() {
    for (auto& [id, ticket] : m_tickets) ticket.IsComplete = true;
}

void Matchmaking::ForgetOld() {
    const int64_t now = m_services.Clock.Now(), steady = ServerClock::Steady();
    auto next = m_tickets.upper_bound(m_looked);
    for (int i = 0; i < TicketsAtOnce && next != m_tickets.end(); ++i) {
        Ticket& ticket = next->second;
        m_looked = next->first;
        const bool isWaiting = ticket.State == MatchTicketState::Matching;
        if (isWaiting ? steady - ticket.Told->Asked <= Gone : now - ticket.Ended <= AnswersFor) {
            ++next;
            continue;
        }
        TakeOut(ticket);
        next = m_tickets.erase(next);
    }
    if (next == m_tickets.end()) m_looked.clear();
}

void Matchmaking::Advance() {
    ForgetOld();
    const int64_t steady = ServerClock::Steady();
    const bool isFirst = std::get<0>(m_next).empty();
    if (isFirst && steady - m_formed < FormPause) return;
    if (isFirst) m_formed = steady;
    auto next = m_queues.lower_bound(m_next);
    // Each version of the game has queues of its own, and a stranger may name any: most are done in no time.
    for (bool isFirstOne = true; next != m_queues.end() && (isFirstOne || ServerClock::Steady() - steady < AtMost);
         isFirstOne = false) {
        const auto key = next->first; // a queue ends with its last ticket
        for (int i = 0; i < BattlesAtOnce && next != m_queues.end() && next->first == key; ++i) {
            if (!Form(*m_services.Tables.ModeOf(std::get<0>(key)), next->second)) break;
            next = m_queues.lower_bound(key);
        }
        if (auto queue = m_queues.find(key); queue != m_queues.end() && queue->second.empty()) m_queues.erase(queue);
        next = m_queues.upper_bound(key);
    }
    m_next = next == m_queues.end() ? QueueKey() : next->first;
}

bool Matchmaking::Form(const GameMode& mode, const Queue& queue) {
    const ServerOptions& options = m_services.Options;
    const int64_t now = m_services.Clock.Now(), steady = ServerClock::Steady();
    BattleGroup all(mode), impatient(mode);
    int looks = MostLooks;
    for (auto next = queue.begin(); next != queue.end() && !all.IsFull() && looks > 0; ++next) {
        Ticket& ticket = *next->second;
        // Clients ask twice a second. Nobody would come for a silent one, but he or the team's next host may return.
        if (steady - ticket.Told->Asked >= int64_t(options.TicketSilence) * 1000) continue;
        all.Add(ticket), --looks;
        if (ticket.IsComplete) impatient.Add(ticket);
    }
    if (all.People() == 0) return false;
    const int64_t age = now - all.Oldest();
    if (all.IsFull() || (!options.NoBots && age >= options.FillAfter)) return Open(mode, all), true;
    // Who doesn't want to wait takes nobody along who does.
    if (now - impatient.Oldest() >= ImpatientWait) return Open(mode, impatient), true;
    int bots = 0;
    if (!options.NoBots && age > options.BotsFrom)
        bots = int((mode.People() - all.People()) * (age - options.BotsFrom) / (options.FillAfter - options.BotsFrom));
    for (Ticket* ticket : all.Tickets()) {
        ticket->Told->Count = all.People() + bots;
        if (now - ticket->Created >= options.TicketTimeout) End(*ticket, MatchTicketState::Timeout);
    }
    return false;
}

void Matchmaking::Open(const GameMode& mode, const BattleGroup& group) {
    std::vector<std::vector<MatchPlayer>> people;
    for (const Ticket* ticket : group.Tickets()) people.push_back(ticket->Players);
    m_services.Matches->Open(mode, DealSeats(mode, people), group.Tickets().front()->Version);
    for (Ticket* ticket : group.Tickets()) {
        End(*ticket, MatchTicketState::MatchFound);
        ticket->Told->Count = mode.People();
        ticket->Port = m_services.Matches->Port();
        m_services.Teams->Begin(ticket->Players.front().Id);
    }
}

} // namespace tools
